import { StyleSheet } from "react-native";
import { formatExpiry } from "../../bubbles/expiry";
import { getConversation } from "../../db/conversationQueries";
import { useDbQuery } from "../../db/liveQuery";
import { t } from "../../foundation/i18n";
import { ThemedText } from "../../ui/Text";
import { useTheme } from "../../ui/theme";

interface DisappearsBeforeProps {
  conversationId: string;
  /** How far ahead lies what a message is about. Null when it is about no moment. */
  afterMs: number | null;
}

/** Says so where messages last less long than that. */
export function DisappearsBefore({ conversationId, afterMs }: DisappearsBeforeProps) {
  const theme = useTheme();
  const seconds = useDbQuery(
    (db) => getConversation(db, conversationId)?.expireSeconds ?? null,
    [conversationId],
    ["conversations"],
  );
  if (!seconds || !afterMs || afterMs <= seconds * 1000) return null;
  return (
    <ThemedText type="small" accessibilityLiveRegion="polite" style={[styles.text, { color: theme.danger }]}>
      {t("Messages disappear after {value}", { value: formatExpiry(seconds) })}
    </ThemedText>
  );
}

const styles = StyleSheet.create({ text: { textAlign: "center" } });
