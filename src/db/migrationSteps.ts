/**
 * Holds the SQL that builds the local SQLite schema from nothing and carries rows over wherever a
 * table is remade. A step may count on those before it, save one that can wait: 0012 fills a new
 * search index under the rowids of messages, and 0028 copies that index with the same rowids. A
 * table is remade in one order: create under another name, copy, drop the old one, rename. Its
 * indexes go with the old table, so 0010 makes moments_user_idx anew at the end. Breakpoint lines
 * part the statements, since trigger bodies hold semicolons of their own.
 */
type MigrationStep = {
  /** Names the migration for good: a file remembers what it has received by this time. */
  when: number;
  /**
   * Starts with the step's place in the list, counted from 0 in four digits, so a new step goes at
   * the end with the next number. The tests lean on this: databaseAt(28) stops right after
   * 0028_finding, and the SQL of 0004_features is looked up as m0004. A gap or a number used twice
   * would make them stop at another step than the one they mean.
   */
  tag: string;
  /** Statements, with a line "--> statement-breakpoint" between them. */
  sql: string;
  /** It only makes the app quicker: on a full disk it waits for another start. No later step may need it. */
  canWait?: boolean;
};

/**
 * In the order in which they run. Files on people's phones stopped at any of them: add, never change. Nor may one take
 * away a column: a page from before the update, in another tab, still writes it.
 */
export const MIGRATION_STEPS: MigrationStep[] = [
  {
    when: 1790096377359,
    tag: "0000_first_tables",
    sql: `CREATE TABLE conversation_members (
  conversation_id text NOT NULL,
  user_id text NOT NULL,
  role text DEFAULT 'member' NOT NULL,
  joined_at integer NOT NULL,
  left_at integer,
  delivered_seq integer DEFAULT 0 NOT NULL,
  read_seq integer,
  PRIMARY KEY (conversation_id, user_id)
)
--> statement-breakpoint
CREATE TABLE conversations (
  id text PRIMARY KEY NOT NULL,
  kind text NOT NULL,
  name text,
  avatar_blob_id text,
  created_by text,
  created_at integer NOT NULL,
  updated_at integer NOT NULL,
  last_seq integer DEFAULT 0 NOT NULL,
  cursor_seq integer DEFAULT 0 NOT NULL,
  oldest_seq integer,
  history_complete integer DEFAULT false NOT NULL,
  last_message_at integer,
  muted_until integer,
  my_read_seq integer DEFAULT 0 NOT NULL,
  "left" integer DEFAULT false NOT NULL
)
--> statement-breakpoint
CREATE TABLE friend_locations (
  user_id text PRIMARY KEY NOT NULL,
  lat real NOT NULL,
  lng real NOT NULL,
  accuracy_m real,
  heading real,
  speed_mps real,
  recorded_at integer NOT NULL,
  received_at integer NOT NULL
)
--> statement-breakpoint
CREATE TABLE kv (
  key text PRIMARY KEY NOT NULL,
  value text NOT NULL
)
--> statement-breakpoint
CREATE TABLE media_cache (
  blob_id text PRIMARY KEY NOT NULL,
  local_uri text NOT NULL,
  size integer NOT NULL,
  downloaded_at integer NOT NULL
)
--> statement-breakpoint
CREATE TABLE messages (
  id text PRIMARY KEY NOT NULL,
  conversation_id text NOT NULL,
  sender_id text NOT NULL,
  seq integer,
  kind text NOT NULL,
  content text NOT NULL,
  reply_to_id text,
  client_ts integer NOT NULL,
  server_ts integer,
  edited_at integer,
  deleted_at integer,
  status text DEFAULT 'sent' NOT NULL,
  hidden_locally integer DEFAULT false NOT NULL
)
--> statement-breakpoint
CREATE INDEX messages_conversation_seq_idx ON messages (conversation_id, seq)
--> statement-breakpoint
CREATE INDEX messages_conversation_client_ts_idx ON messages (conversation_id, client_ts)
--> statement-breakpoint
CREATE TABLE outbox (
  id text PRIMARY KEY NOT NULL,
  conversation_id text NOT NULL,
  op text NOT NULL,
  payload text NOT NULL,
  created_at integer NOT NULL,
  attempts integer DEFAULT 0 NOT NULL,
  next_attempt_at integer DEFAULT 0 NOT NULL,
  last_error text
)
--> statement-breakpoint
CREATE INDEX outbox_next_attempt_idx ON outbox (next_attempt_at)
--> statement-breakpoint
CREATE TABLE pending_uploads (
  id text PRIMARY KEY NOT NULL,
  message_id text NOT NULL,
  local_uri text NOT NULL,
  mime text NOT NULL,
  blob_id text,
  created_at integer NOT NULL
)
--> statement-breakpoint
CREATE TABLE reactions (
  message_id text NOT NULL,
  user_id text NOT NULL,
  emoji text NOT NULL,
  created_at integer NOT NULL,
  PRIMARY KEY (message_id, user_id, emoji)
)
--> statement-breakpoint
CREATE TABLE users (
  id text PRIMARY KEY NOT NULL,
  username text NOT NULL,
  display_name text NOT NULL,
  avatar_blob_id text,
  location_sharing integer DEFAULT false NOT NULL,
  created_at integer NOT NULL,
  updated_at integer NOT NULL
)
--> statement-breakpoint
CREATE VIRTUAL TABLE IF NOT EXISTS messages_fts USING fts5(
  message_id UNINDEXED, conversation_id UNINDEXED, body, tokenize = 'unicode61 remove_diacritics 2'
)`,
  },
  {
    when: 1790105098719,
    tag: "0001_upload_attempts",
    sql: `ALTER TABLE pending_uploads ADD spec text
--> statement-breakpoint
ALTER TABLE pending_uploads ADD attempts integer DEFAULT 0 NOT NULL
--> statement-breakpoint
ALTER TABLE pending_uploads ADD next_attempt_at integer DEFAULT 0 NOT NULL
--> statement-breakpoint
ALTER TABLE pending_uploads ADD last_error text`,
  },
  {
    when: 1790159764315,
    tag: "0002_disappearing_messages",
    sql: `ALTER TABLE conversations ADD expire_seconds integer
--> statement-breakpoint
ALTER TABLE messages ADD expires_at integer
--> statement-breakpoint
CREATE INDEX messages_expires_at_idx ON messages (expires_at)`,
  },
  {
    when: 1790180958954,
    tag: "0003_deleted_blocked",
    sql: `ALTER TABLE users ADD deleted integer DEFAULT false NOT NULL
--> statement-breakpoint
ALTER TABLE users ADD blocked integer DEFAULT false NOT NULL`,
  },
  {
    when: 1790325466970,
    tag: "0004_features",
    sql: `CREATE TABLE moments (
  id text PRIMARY KEY NOT NULL,
  user_id text NOT NULL,
  blob_id text NOT NULL,
  thumb_blob_id text,
  width integer,
  height integer,
  caption text,
  created_at integer NOT NULL,
  expires_at integer NOT NULL,
  viewed integer DEFAULT false NOT NULL,
  view_count integer
)
--> statement-breakpoint
CREATE INDEX moments_user_idx ON moments (user_id, created_at)
--> statement-breakpoint
CREATE TABLE pins (
  message_id text PRIMARY KEY NOT NULL,
  conversation_id text NOT NULL,
  pinned_by text,
  pinned_at integer NOT NULL
)
--> statement-breakpoint
CREATE INDEX pins_conversation_idx ON pins (conversation_id, pinned_at)
--> statement-breakpoint
ALTER TABLE messages ADD starred_at integer
--> statement-breakpoint
CREATE INDEX messages_starred_idx ON messages (starred_at)
--> statement-breakpoint
ALTER TABLE users ADD status_emoji text
--> statement-breakpoint
ALTER TABLE users ADD status_text text
--> statement-breakpoint
ALTER TABLE users ADD status_expires_at integer`,
  },
  {
    when: 1790334806294,
    tag: "0005_live_shares",
    sql: `CREATE TABLE live_shares (
  user_id text NOT NULL,
  conversation_id text NOT NULL,
  started_at integer NOT NULL,
  expires_at integer,
  PRIMARY KEY (user_id, conversation_id)
)
--> statement-breakpoint
CREATE INDEX live_shares_conversation_idx ON live_shares (conversation_id)`,
  },
  {
    when: 1790338909388,
    tag: "0006_plans",
    sql: `CREATE TABLE plan_expenses (
  id text PRIMARY KEY NOT NULL,
  plan_id text NOT NULL,
  conversation_id text NOT NULL,
  kind text NOT NULL,
  title text NOT NULL,
  amount_minor integer NOT NULL,
  paid_by text NOT NULL,
  split_mode text NOT NULL,
  parts text NOT NULL,
  category text,
  spent_on text NOT NULL,
  receipt_blob_id text,
  created_by text,
  created_at integer NOT NULL,
  updated_at integer NOT NULL
)
--> statement-breakpoint
CREATE INDEX plan_expenses_plan_idx ON plan_expenses (plan_id, spent_on)
--> statement-breakpoint
CREATE TABLE plan_items (
  id text PRIMARY KEY NOT NULL,
  plan_id text NOT NULL,
  conversation_id text NOT NULL,
  text text NOT NULL,
  assignee_id text,
  done_by text,
  done_at integer,
  position real NOT NULL,
  created_by text,
  created_at integer NOT NULL,
  updated_at integer NOT NULL
)
--> statement-breakpoint
CREATE INDEX plan_items_plan_idx ON plan_items (plan_id, position)
--> statement-breakpoint
CREATE TABLE plans (
  id text PRIMARY KEY NOT NULL,
  conversation_id text NOT NULL,
  created_by text,
  title text NOT NULL,
  emoji text,
  cover text,
  starts_on text,
  ends_on text,
  currency text NOT NULL,
  created_at integer NOT NULL,
  updated_at integer NOT NULL
)
--> statement-breakpoint
CREATE INDEX plans_conversation_idx ON plans (conversation_id)`,
  },
  {
    when: 1790341275980,
    tag: "0007_profiles",
    sql: `ALTER TABLE users ADD bio text
--> statement-breakpoint
ALTER TABLE users ADD city text
--> statement-breakpoint
ALTER TABLE users ADD birthday text
--> statement-breakpoint
ALTER TABLE users ADD links text DEFAULT '[]' NOT NULL
--> statement-breakpoint
ALTER TABLE users ADD cover_blob_id text`,
  },
  {
    when: 1790342939198,
    tag: "0008_organize",
    sql: `ALTER TABLE conversations ADD pinned_at integer
--> statement-breakpoint
ALTER TABLE conversations ADD archived_at integer
--> statement-breakpoint
ALTER TABLE conversations ADD marked_unread integer DEFAULT false NOT NULL`,
  },
  {
    when: 1790345651432,
    tag: "0009_scheduled",
    sql: `CREATE TABLE scheduled_messages (
  id text PRIMARY KEY NOT NULL,
  conversation_id text NOT NULL,
  kind text NOT NULL,
  content text NOT NULL,
  reply_to_id text,
  send_at integer NOT NULL,
  created_at integer NOT NULL,
  failed_at integer,
  failure text
)
--> statement-breakpoint
CREATE INDEX scheduled_messages_conversation_idx ON scheduled_messages (conversation_id, send_at)`,
  },
  {
    when: 1790347487927,
    tag: "0010_moments_plus",
    sql: `PRAGMA foreign_keys = OFF
--> statement-breakpoint
CREATE TABLE __new_moments (
  id text PRIMARY KEY NOT NULL,
  user_id text NOT NULL,
  kind text DEFAULT 'photo' NOT NULL,
  blob_id text,
  thumb_blob_id text,
  width integer,
  height integer,
  caption text,
  text text,
  background text,
  audience text DEFAULT 'everyone' NOT NULL,
  created_at integer NOT NULL,
  expires_at integer NOT NULL,
  viewed integer DEFAULT false NOT NULL,
  view_count integer,
  my_reaction text,
  reaction_count integer
)
--> statement-breakpoint
INSERT INTO __new_moments (
  id, user_id, blob_id, thumb_blob_id, width, height, caption, created_at, expires_at, viewed, view_count
) SELECT
  id, user_id, blob_id, thumb_blob_id, width, height, caption, created_at, expires_at, viewed, view_count
FROM moments
--> statement-breakpoint
DROP TABLE moments
--> statement-breakpoint
ALTER TABLE __new_moments RENAME TO moments
--> statement-breakpoint
PRAGMA foreign_keys = ON
--> statement-breakpoint
CREATE INDEX moments_user_idx ON moments (user_id, created_at)`,
  },
  {
    when: 1790688287760,
    tag: "0011_e2ee",
    sql: `CREATE TABLE identity_keys (
  user_id text PRIMARY KEY NOT NULL,
  identity_key text NOT NULL,
  first_seen_at integer NOT NULL,
  changed_at integer,
  verified_at integer,
  noticed_at integer
)
--> statement-breakpoint
CREATE TABLE sender_key_shares (
  key_id text NOT NULL,
  device_id text NOT NULL,
  PRIMARY KEY (key_id, device_id)
)
--> statement-breakpoint
CREATE TABLE sender_keys (
  conversation_id text NOT NULL,
  sender_device_id text NOT NULL,
  key_id text NOT NULL,
  sender_user_id text NOT NULL,
  base_iteration integer NOT NULL,
  base_chain_key text NOT NULL,
  signing_public text NOT NULL,
  signing_secret text,
  members text,
  next_iteration integer,
  next_chain_key text,
  retired_at integer,
  created_at integer NOT NULL,
  backed_up integer DEFAULT false NOT NULL,
  PRIMARY KEY (conversation_id, sender_device_id, key_id)
)
--> statement-breakpoint
CREATE INDEX sender_keys_backed_up_idx ON sender_keys (backed_up)
--> statement-breakpoint
ALTER TABLE conversations ADD e2ee_since integer
--> statement-breakpoint
ALTER TABLE messages ADD encrypted integer DEFAULT false NOT NULL
--> statement-breakpoint
ALTER TABLE messages ADD undecryptable integer DEFAULT false NOT NULL
--> statement-breakpoint
CREATE INDEX messages_undecryptable_idx ON messages (undecryptable)`,
  },
  {
    when: 1790747721346,
    tag: "0012_search_and_lists",
    sql: `ALTER TABLE conversations ADD arrived_at integer
--> statement-breakpoint
CREATE INDEX messages_conversation_order_idx
  ON messages (conversation_id, coalesce(seq, 9007199254740991), client_ts)
--> statement-breakpoint
CREATE VIRTUAL TABLE messages_fts_by_row USING fts5(
  message_id UNINDEXED, conversation_id UNINDEXED, body, tokenize = 'unicode61 remove_diacritics 2'
)
--> statement-breakpoint
INSERT INTO messages_fts_by_row (rowid, message_id, conversation_id, body)
SELECT messages.rowid, messages_fts.message_id, messages_fts.conversation_id, messages_fts.body
FROM (SELECT max(rowid) AS newest FROM messages_fts GROUP BY message_id)
JOIN messages_fts ON messages_fts.rowid = newest
JOIN messages ON messages.id = messages_fts.message_id
WHERE messages.deleted_at IS NULL AND messages.hidden_locally = 0
--> statement-breakpoint
DROP TABLE messages_fts
--> statement-breakpoint
ALTER TABLE messages_fts_by_row RENAME TO messages_fts`,
  },
  {
    when: 1790754761018,
    tag: "0013_edit_history",
    sql: `CREATE TABLE message_edits (
  id integer PRIMARY KEY AUTOINCREMENT NOT NULL,
  message_id text NOT NULL,
  content text NOT NULL,
  edited_at integer
)
--> statement-breakpoint
CREATE INDEX message_edits_message_idx ON message_edits (message_id)
--> statement-breakpoint
CREATE TRIGGER message_edits_gone AFTER DELETE ON messages BEGIN
  DELETE FROM message_edits WHERE message_id = old.id;
END
--> statement-breakpoint
CREATE TRIGGER message_edits_wiped AFTER UPDATE OF deleted_at ON messages WHEN new.deleted_at IS NOT NULL BEGIN
  DELETE FROM message_edits WHERE message_id = new.id;
END`,
  },
  {
    when: 1790757522464,
    tag: "0014_group_settings",
    sql: `ALTER TABLE conversations ADD permissions text
--> statement-breakpoint
ALTER TABLE conversations ADD notify_level text`,
  },
  {
    when: 1790763679887,
    tag: "0015_view_once",
    sql: `CREATE TABLE view_once_opens (
  message_id text NOT NULL,
  user_id text NOT NULL,
  opened_at integer NOT NULL,
  reported integer DEFAULT true NOT NULL,
  PRIMARY KEY (message_id, user_id)
)
--> statement-breakpoint
CREATE INDEX messages_view_once_idx ON messages (server_ts) WHERE kind = 'viewonce'`,
  },
  {
    when: 1790763922004,
    tag: "0016_sealed_reactions",
    sql: `CREATE TABLE sealed_reactions (
  id text PRIMARY KEY NOT NULL,
  conversation_id text NOT NULL,
  message_id text NOT NULL,
  user_id text NOT NULL,
  sealed text NOT NULL,
  emoji text,
  created_at integer NOT NULL
)
--> statement-breakpoint
CREATE INDEX sealed_reactions_message_idx ON sealed_reactions (message_id, user_id)
--> statement-breakpoint
CREATE INDEX sealed_reactions_conversation_idx ON sealed_reactions (conversation_id)
--> statement-breakpoint
CREATE TRIGGER sealed_reactions_wiped AFTER UPDATE OF deleted_at ON messages WHEN new.deleted_at IS NOT NULL BEGIN
  DELETE FROM sealed_reactions WHERE message_id = new.id;
END
--> statement-breakpoint
CREATE TRIGGER sealed_reactions_gone AFTER DELETE ON conversations BEGIN
  DELETE FROM sealed_reactions WHERE conversation_id = old.id;
END`,
  },
  {
    when: 1790764473279,
    tag: "0017_sealed_moments_locations",
    sql: `CREATE TABLE live_keys (
  user_id text NOT NULL,
  conversation_id text NOT NULL REFERENCES conversations (id) ON DELETE CASCADE,
  key_id text NOT NULL,
  key text NOT NULL,
  signing_public text NOT NULL,
  signing_secret text,
  created_at integer NOT NULL,
  PRIMARY KEY (user_id, conversation_id, key_id)
)
--> statement-breakpoint
CREATE TABLE moment_seals (
  moment_id text PRIMARY KEY NOT NULL REFERENCES moments (id) ON DELETE CASCADE,
  user_id text NOT NULL,
  item text NOT NULL,
  key_share text,
  identity_key text,
  key text,
  signing_public text,
  content text
)`,
  },
  {
    when: 1790928576215,
    tag: "0018_call_plans",
    sql: "CREATE INDEX messages_call_plan_idx ON messages (conversation_id) WHERE kind = 'callplan'",
  },
  {
    when: 1791028016830,
    tag: "0019_backed_up_marks",
    // A message hidden because it expired or was deleted for everyone carries no mark of this account.
    sql: `CREATE TABLE restored_marks (
  message_id text PRIMARY KEY NOT NULL,
  starred_at integer,
  hidden integer DEFAULT false NOT NULL
)
--> statement-breakpoint
ALTER TABLE messages ADD marks_backed_up integer DEFAULT true NOT NULL
--> statement-breakpoint
CREATE INDEX messages_marks_backed_up_idx ON messages (marks_backed_up) WHERE marks_backed_up = 0
--> statement-breakpoint
UPDATE messages SET marks_backed_up = 0
WHERE starred_at IS NOT NULL OR (hidden_locally = 1 AND expires_at IS NULL AND deleted_at IS NULL)`,
  },
  {
    when: 1791376780838,
    tag: "0020_live_share_devices",
    sql: "ALTER TABLE live_shares ADD device_id text",
  },
  {
    when: 1791396214156,
    tag: "0021_note_to_self",
    sql: "ALTER TABLE conversations ADD note_to_self integer DEFAULT false NOT NULL",
  },
  {
    when: 1791401039381,
    tag: "0022_group_welcome",
    sql: "ALTER TABLE conversations ADD welcome text",
  },
  {
    when: 1791425734033,
    tag: "0023_channels_communities",
    sql: `ALTER TABLE conversations ADD post_messages text DEFAULT 'everyone' NOT NULL
--> statement-breakpoint
ALTER TABLE conversations ADD channel integer DEFAULT false NOT NULL
--> statement-breakpoint
ALTER TABLE conversations ADD community integer DEFAULT false NOT NULL
--> statement-breakpoint
ALTER TABLE conversations ADD community_id text`,
  },
  {
    when: 1791427077479,
    tag: "0024_voice_transcripts",
    sql: "ALTER TABLE messages ADD transcript text",
  },
  {
    when: 1791888762128,
    tag: "0025_cleared_chats",
    sql: "ALTER TABLE conversations ADD cleared_seq integer DEFAULT 0 NOT NULL",
  },
  {
    when: 1791894134826,
    tag: "0026_favorites_deleted_chats",
    sql: `ALTER TABLE conversations ADD favorite_at integer
--> statement-breakpoint
ALTER TABLE conversations ADD removed_seq integer DEFAULT 0 NOT NULL`,
  },
  {
    when: 1791981620514,
    tag: "0027_calls_and_meetups",
    // The call history and the map look through all chats. SQLite takes these only for a literal kind = 'call'.
    sql: `CREATE INDEX messages_call_idx ON messages (client_ts) WHERE kind = 'call'
--> statement-breakpoint
CREATE INDEX messages_meetup_idx ON messages (client_ts) WHERE kind = 'meetup'`,
  },
  {
    when: 1798818900000,
    tag: "0028_finding",
    // What matches a single letter is read off one list, in place of one for each word that begins with it. The search
    // index is written anew for that, which takes as much space again.
    canWait: true,
    sql: `CREATE INDEX messages_time_idx ON messages (coalesce(server_ts, client_ts))
  WHERE hidden_locally = 0 AND deleted_at IS NULL
--> statement-breakpoint
CREATE INDEX messages_shared_idx ON messages (conversation_id, coalesce(server_ts, client_ts), kind)
  WHERE kind IN ('image', 'video', 'file')
--> statement-breakpoint
CREATE VIRTUAL TABLE messages_fts_by_letter USING fts5(
  message_id UNINDEXED, conversation_id UNINDEXED, body, tokenize = 'unicode61 remove_diacritics 2', prefix = '1'
)
--> statement-breakpoint
INSERT INTO messages_fts_by_letter (rowid, message_id, conversation_id, body)
SELECT rowid, message_id, conversation_id, body FROM messages_fts
--> statement-breakpoint
INSERT INTO messages_fts_by_letter (messages_fts_by_letter, rank)
SELECT k, v FROM messages_fts_config WHERE k = 'secure-delete'
--> statement-breakpoint
DROP TABLE messages_fts
--> statement-breakpoint
ALTER TABLE messages_fts_by_letter RENAME TO messages_fts`,
  },
  {
    when: 1798849800000,
    tag: "0029_own_shares_and_readers",
    // An own key from before doesn't say who got it, so the first connection gives out a new one.
    sql: `CREATE TABLE own_shares (
  conversation_id text PRIMARY KEY NOT NULL,
  user_id text NOT NULL,
  device_id text,
  until integer,
  is_settled integer NOT NULL,
  started_at integer,
  is_plain integer DEFAULT false NOT NULL,
  key text
)
--> statement-breakpoint
INSERT OR REPLACE INTO own_shares (conversation_id, user_id, device_id, until, is_settled, started_at, key)
SELECT conversation_id, user_id, device_id, expires_at, 1, started_at, json_object(
  'madeAt', created_at, 'people', json('[]'), 'devices', json('[]'),
  'keyId', key_id, 'key', key, 'signingPublic', signing_public, 'signingSecret', signing_secret
)
FROM live_keys JOIN live_shares USING (user_id, conversation_id)
WHERE signing_secret IS NOT NULL ORDER BY created_at
--> statement-breakpoint
DELETE FROM live_keys WHERE signing_secret IS NOT NULL
--> statement-breakpoint
INSERT OR REPLACE INTO own_shares (conversation_id, user_id, device_id, until, is_settled, started_at, is_plain)
SELECT conversation_id, user_id, device_id, expires_at, 1, started_at, 1
FROM kv AS plain
JOIN json_each(CASE WHEN json_valid(plain.value) THEN plain.value ELSE '{}' END) AS chat
JOIN kv AS owner ON owner.key = 'owner'
JOIN live_shares ON conversation_id = chat.key AND user_id = owner.value
WHERE plain.key = 'location.plain' AND chat.value = 'agreed'
--> statement-breakpoint
DELETE FROM kv WHERE key = 'location.plain'
--> statement-breakpoint
ALTER TABLE moment_seals ADD readers text`,
  },
  {
    when: 1798851600000,
    tag: "0030_chat_readers",
    sql: `CREATE TABLE chat_readers (
  conversation_id text NOT NULL,
  user_id text NOT NULL,
  since integer NOT NULL,
  until integer,
  told_since integer,
  PRIMARY KEY (conversation_id, user_id, since)
)
--> statement-breakpoint
INSERT INTO chat_readers (conversation_id, user_id, since, told_since)
SELECT conversation_id, user_id, joined_at, joined_at FROM conversation_members WHERE left_at IS NULL
--> statement-breakpoint
ALTER TABLE sender_keys ADD sealed_at text
--> statement-breakpoint
ALTER TABLE sender_key_shares ADD confirmed integer DEFAULT true NOT NULL`,
  },
  {
    when: 1798873200000,
    tag: "0031_sealed_versions",
    sql: "ALTER TABLE message_edits ADD encrypted integer DEFAULT false NOT NULL",
  },
  {
    when: 1798934400000,
    tag: "0032_plan_lists",
    // Nothing told so far whether the first list of a chat's plans had come. Where something was paid, it most likely has:
    // balances stay readable until a connection brings the next one. The last message tells what that lacks because it was
    // deleted, and must not be paid anew, from what a restored service has lost.
    sql: `INSERT OR IGNORE INTO kv (key, value)
SELECT 'outdatedPlans:' || plans.conversation_id, iif(max(plan_expenses.created_at) IS NULL, 'null', json_object(
  'newestEntryAt', max(plan_expenses.created_at), 'message', json((
    SELECT json_object('id', id, 'seq', seq, 'at', server_ts) FROM messages
    WHERE conversation_id = plans.conversation_id AND seq <= cursor_seq AND server_ts IS NOT NULL AND kind <> 'system'
    ORDER BY seq DESC LIMIT 1))))
FROM plans JOIN conversations ON conversations.id = plans.conversation_id
LEFT JOIN plan_expenses ON plan_id = plans.id WHERE NOT "left" GROUP BY plans.conversation_id`,
  },
  {
    when: 1798970400000,
    tag: "0033_places_in_chats",
    sql: `ALTER TABLE messages ADD written_after integer
--> statement-breakpoint
UPDATE messages SET written_after = (
  SELECT max(seq) FROM messages AS earlier
  WHERE earlier.conversation_id = messages.conversation_id AND earlier.client_ts <= messages.client_ts
)
WHERE status <> 'sent'
--> statement-breakpoint
ALTER TABLE messages ADD place real NOT NULL GENERATED ALWAYS AS (
  coalesce(seq, iif(status = 'failed', written_after + 0.5, NULL), 9007199254740991)
) VIRTUAL
--> statement-breakpoint
DROP INDEX messages_conversation_order_idx
--> statement-breakpoint
CREATE INDEX messages_conversation_order_idx ON messages (conversation_id, place, client_ts)`,
  },
];
