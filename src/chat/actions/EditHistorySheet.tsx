/*
 * Shows the versions of one message in a sheet that opens when editHistoryId is set in the panel
 * state. A live query turns that id into the message's kind, its versions and whether they are
 * complete, or into null, which shuts the sheet. Each version is then drawn with a heading for its
 * time and with the text that fits its kind.
 */
import { ScrollView, StyleSheet, View } from "react-native";
import { LinkedText } from "../../bubbles/LinkedText";
import type { AppDatabase } from "../../db/handle";
import { useDbQuery } from "../../db/liveQuery";
import { getMessage } from "../../db/messageQueries";
import { t } from "../../foundation/i18n";
import { previewText } from "../../model/contentRules";
import { mentionsOf } from "../../model/mentions";
import { pollClosesAt } from "../../model/pollRules";
import { listEdits, type MessageVersion, messageVersions } from "../../sync/incoming/editHistory";
import { formatDayLabel, formatTime, isSameDay } from "../../ui/dates";
import { BottomSheet, SheetScroll } from "../../ui/Sheet";
import { ThemedText, TypeScale } from "../../ui/Text";
import { Radius, Spacing, useTheme } from "../../ui/theme";
import { useLastGiven } from "../../ui/useLastGiven";
import { useChatControls, usePanel } from "../chatControls";

/** What a message said before it was edited, as far as this phone has seen it. */
export function EditHistorySheet() {
  const { meId, panels } = useChatControls();
  const messageId = usePanel((state) => state.editHistoryId);
  // Without an id the query gives back the empty value without touching the database, and it names
  // no tables to follow. With one it depends on both the message and its stored edits, since
  // either can change the history.
  const history = useDbQuery(
    (db) => messageId && historyOf(db, messageId),
    [messageId],
    messageId ? ["messages", "message_edits"] : [],
  );
  // An empty id or a missing one both become null here. The sheet's visibility hangs on history
  // and not on shown, so a message that goes away closes the sheet whatever shown still holds.
  const shown = useLastGiven(history || null);
  return (
    <BottomSheet
      ownScroll
      visible={Boolean(history)}
      onClose={() => panels.setState({ editHistoryId: null })}
      title={t("Edit history")}
    >
      {shown && (
        <SheetScroll>
          <ScrollView style={styles.list} contentContainerStyle={styles.versions}>
            {shown.versions.map((version) => (
              <Version
                key={`${version.at} ${version.edited}`}
                version={version}
                kind={shown.kind}
                meId={meId}
              />
            ))}
            <ThemedText type="small" tertiary style={styles.note}>
              {shown.complete
                ? t("Versions stay on this phone only.")
                : t("Earlier versions were never on this phone. Versions stay on this phone only.")}
            </ThemedText>
          </ScrollView>
        </SheetScroll>
      )}
    </BottomSheet>
  );
}

/** Null for a message that is gone: the sheet closes with it. */
function historyOf(db: AppDatabase, messageId: string) {
  // Looked up again at each run of the query, so that a deletion is noticed while the sheet is
  // open.
  const message = getMessage(db, messageId);
  if (!message || message.deletedAt !== null || message.hiddenLocally) return null;
  // The spread adds the versions and the complete flag that the sheet reads. The kind comes from
  // the message as it is now and is used for each of its versions.
  return { kind: message.kind, ...messageVersions(message, listEdits(db, messageId)) };
}

/**
 * The version in force stands out by its accent colors. Mentions are read from this version's own
 * content, because an edit may have changed them.
 */
function Version({ version, kind, meId }: { version: MessageVersion; kind: string; meId: string }) {
  const theme = useTheme();
  return (
    <View style={[styles.version, { backgroundColor: version.current ? theme.accentSoft : theme.surface }]}>
      <ThemedText type="caption" style={{ color: version.current ? theme.accent : theme.textSecondary }}>
        {headingOf(version)}
      </ThemedText>
      <LinkedText
        text={textOf(kind, version)}
        style={[TypeScale.body, { color: theme.text }]}
        linkColor={theme.accent}
        mentions={mentionsOf(version.content)}
        meId={meId}
        ownMentionBackground={theme.accentSoft}
      />
    </View>
  );
}

function headingOf({ at, edited, current }: MessageVersion): string {
  // The time alone is enough for today; for another day the day label goes before it.
  const value = isSameDay(at, Date.now()) ? formatTime(at) : `${formatDayLabel(at)}, ${formatTime(at)}`;
  // Two flags make four headings. The version in force begins with "Now", as edited or as sent if
  // it was never changed; an older one says only when it was edited or sent.
  if (current) return edited ? t("Now · edited {value}", { value }) : t("Now · sent {value}", { value });
  return edited ? t("Edited {value}", { value }) : t("Sent {value}", { value });
}

function textOf(kind: string, { content, at }: MessageVersion): string {
  // The check is for a string, not for a filled one: an empty text is shown as empty and doesn't
  // fall through to the caption or the preview.
  if (typeof content.text === "string") return content.text;
  if (typeof content.caption === "string") return content.caption;
  const words = previewText(kind, content, t);
  // Ended by this edit: without a word about it, the same question would stand there twice.
  const closesAt = kind === "poll" && pollClosesAt({ closesAt: String(content.closesAt) });
  // Compares the closing time with the time of this version. With closesAt 1000, a version from
  // 1000 or 1200 gets the extra line, and one from 900 doesn't, as voting was still open then. A
  // poll without a usable closing time keeps its plain words.
  return closesAt && closesAt <= at ? `${words}\n${t("Voting ended")}` : words;
}

const styles = StyleSheet.create({
  list: { maxHeight: 480 },
  versions: { gap: Spacing.two, paddingHorizontal: Spacing.four },
  version: { borderRadius: Radius.md, gap: Spacing.one, padding: 12 },
  note: { paddingVertical: Spacing.two, textAlign: "center" },
});
