/**
 * A database remembers in `user_version` how many of these it has received. Those on people's machines stopped at any of
 * them: add, never change. Times are milliseconds since 1970, as in the app; records that are only passed on are JSON.
 */
export const SCHEMA_STEPS = [
  // Also runs on databases from before the steps were counted.
  `
create table if not exists users (
  id text primary key, username text not null unique, password text not null, profile text not null,
  settings text not null, is_admin integer not null, created_at integer not null, seen_at integer, deleted_at integer
) strict;

create table if not exists devices (
  id text primary key, user_id text not null references users, token_hash text not null unique,
  platform text not null, name text not null, app_version text not null, language text,
  push_token text, voip_token text, locked_chats text not null default '[]', parked integer not null default 0,
  created_at integer not null, last_seen_at integer
) strict;
create index if not exists devices_user on devices (user_id);

create table if not exists tickets (
  ticket_hash text primary key, device_id text not null references devices on delete cascade, expires_at integer not null
) strict;

create table if not exists invites (
  id text primary key, code text not null unique, created_by text references users, note text,
  created_at integer not null, expires_at integer, used_at integer, used_by text, revoked_at integer
) strict;

create table if not exists answers (
  device_id text not null references devices on delete cascade, ref text not null, answer text not null, at integer not null,
  primary key (device_id, ref)
) strict;
create index if not exists answers_at on answers (at);

create table if not exists identity_keys (user_id text primary key references users, identity_key text not null) strict;

create table if not exists device_keys (
  device_id text primary key references devices on delete cascade, public_key text not null, signature text not null
) strict;

create table if not exists key_shares (
  id text primary key, to_device text not null references devices on delete cascade, share text not null
) strict;
create index if not exists key_shares_device on key_shares (to_device);

create table if not exists key_requests (
  id text primary key, to_device text not null references devices on delete cascade,
  from_device text not null references devices on delete cascade, key_id text not null, request text not null,
  unique (to_device, from_device, key_id)
) strict;

create table if not exists backup_identity (user_id text primary key references users, item text not null) strict;

create table if not exists backup_entries (
  user_id text not null references users, id text not null, entry text not null, primary key (user_id, id)
) strict, without rowid;

create table if not exists handoffs (
  to_device text primary key references devices on delete cascade, handoff text not null
) strict;

create table if not exists blocks (
  user_id text not null references users, blocked_id text not null references users, primary key (user_id, blocked_id)
) strict, without rowid;

create table if not exists conversations (
  id text primary key, kind text not null, pair text unique, variant text, community_id text references conversations,
  name text, avatar_blob_id text, welcome text, invite_token text unique,
  permissions text not null, post_messages text not null, expire_seconds integer, e2ee_since integer,
  created_by text references users, created_at integer not null, updated_at integer not null,
  last_seq integer not null default 0, last_message_at integer
) strict;

create table if not exists members (
  conversation_id text not null references conversations, user_id text not null references users,
  role text not null, joined_at integer not null, left_at integer, view_when_left text,
  delivered_seq integer not null default 0, read_seq integer not null default 0,
  muted_until integer, notify_level text, pinned_at integer, archived_at integer, favorite_at integer,
  marked_unread integer not null default 0, removed_seq integer not null default 0, cleared_seq integer not null default 0,
  primary key (conversation_id, user_id)
) strict, without rowid;
create index if not exists members_user on members (user_id);

create table if not exists spans (
  conversation_id text not null, user_id text not null, from_seq integer not null, to_seq integer,
  primary key (conversation_id, user_id, from_seq)
) strict, without rowid;

create table if not exists events (
  conversation_id text not null references conversations, seq integer not null, message_id text, message_seq integer,
  shown_to text, event text not null, primary key (conversation_id, seq)
) strict, without rowid;
create index if not exists events_message on events (message_id, seq) where message_id is not null;

create table if not exists resyncs (
  device_id text not null references devices on delete cascade, conversation_id text not null references conversations,
  after_seq integer not null, cursor integer, primary key (device_id, conversation_id)
) strict, without rowid;

create table if not exists messages (
  id text primary key, conversation_id text not null references conversations, seq integer not null,
  sender_id text not null references users, kind text not null, content text not null, mentions text,
  reply_to_id text, client_ts text, created_at integer not null,
  edited_at integer, edited_seq integer, deleted_at integer, expires_at integer,
  unique (conversation_id, seq)
) strict;
create index if not exists messages_expiry on messages (expires_at) where expires_at is not null and deleted_at is null;

create table if not exists envelopes (
  device_id text not null, key_id text not null, iteration integer not null,
  conversation_id text not null, message_seq integer not null, primary key (device_id, key_id, iteration, conversation_id)
) strict, without rowid;

create table if not exists reactions (
  message_id text not null references messages, user_id text not null references users, emoji text not null,
  created_at integer not null, primary key (message_id, user_id, emoji)
) strict, without rowid;

create table if not exists sealed_reactions (
  id text primary key, message_id text not null references messages, user_id text not null references users,
  sealed text not null, created_at integer not null
) strict;
create index if not exists sealed_reactions_message on sealed_reactions (message_id);

create table if not exists pins (
  message_id text primary key references messages, conversation_id text not null, pinned_by text, pinned_at integer not null
) strict;
create index if not exists pins_conversation on pins (conversation_id);

create table if not exists scheduled (
  id text primary key, conversation_id text not null references conversations, user_id text not null references users,
  kind text not null, content text not null, mentions text not null, reply_to_id text,
  send_at integer not null, created_at integer not null, failed_at integer, failure text
) strict;
create index if not exists scheduled_due on scheduled (send_at) where failed_at is null;
create index if not exists scheduled_user on scheduled (user_id);

create table if not exists blobs (
  id text primary key, user_id text not null references users, view text not null, view_once_id text references messages
) strict;

create table if not exists opens (
  message_id text not null references messages, user_id text not null references users, opened_at integer not null,
  primary key (message_id, user_id)
) strict, without rowid;

create table if not exists plans (
  id text primary key, conversation_id text not null references conversations, plan text not null
) strict;
create index if not exists plans_conversation on plans (conversation_id);

create table if not exists expenses (id text primary key, plan_id text not null references plans, expense text not null) strict;
create index if not exists expenses_plan on expenses (plan_id);

create table if not exists checklist (id text primary key, plan_id text not null references plans, item text not null) strict;
create index if not exists checklist_plan on checklist (plan_id);

create table if not exists links (
  id text primary key, claim_hash text not null, public_key text not null, device text not null,
  expires_at integer not null, device_id text references devices on delete cascade, sealed text
) strict;

create table if not exists call_links (
  id text primary key, user_id text not null references users, name text, approval integer not null,
  created_at integer not null, used_at integer not null
) strict;

create table if not exists close_friends (
  user_id text not null references users, friend_id text not null references users, primary key (user_id, friend_id)
) strict, without rowid;

create table if not exists moments (
  id text primary key, user_id text not null references users, audience text not null, content text not null, sealed text,
  created_at integer not null, expires_at integer not null, ask_at integer, asked_at integer not null
) strict;

create table if not exists moment_friends (
  moment_id text not null references moments on delete cascade, friend_id text not null references users,
  primary key (moment_id, friend_id)
) strict, without rowid;

create table if not exists moment_keys (
  moment_id text not null references moments on delete cascade, to_device text not null references devices on delete cascade,
  share text not null, primary key (moment_id, to_device)
) strict, without rowid;

create table if not exists moment_views (
  moment_id text not null references moments on delete cascade, user_id text not null references users,
  viewed_at integer not null, emoji text, primary key (moment_id, user_id)
) strict, without rowid;

create table if not exists live_shares (
  conversation_id text not null references conversations, user_id text not null references users,
  device_id text not null, started_at integer not null, expires_at integer,
  key_id text, position text, position_at integer, ask_at integer, asked_at integer not null default 0,
  primary key (conversation_id, user_id)
) strict, without rowid;

create table if not exists live_keys (
  conversation_id text not null, user_id text not null, to_device text not null references devices on delete cascade,
  share text not null, primary key (conversation_id, user_id, to_device),
  foreign key (conversation_id, user_id) references live_shares on delete cascade
) strict, without rowid;

create table if not exists positions (user_id text primary key references users, position text not null) strict;

create table if not exists pushes (
  id text primary key, device_id text not null, at integer not null,
  category text, channel text, title text, body text, data text not null
) strict;
create index if not exists pushes_at on pushes (at);

create table if not exists reports (id integer primary key, kind text not null, user_id text, at integer not null, report text not null) strict;
`,
];
