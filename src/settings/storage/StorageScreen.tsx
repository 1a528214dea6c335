import { StyleSheet, View } from "react-native";
import { ChatPicture } from "../../chats/ChatPicture";
import { type ConversationSummary, conversationTitle } from "../../db/conversationQueries";
import { useUsersById } from "../../db/useUsersById";
import { t } from "../../foundation/i18n";
import { MEDIA_KEEP_CHOICES, usePrefsStore } from "../../foundation/prefs";
import { formatBytes } from "../../media-pipeline/fileNames";
import { mobileData } from "../../platform/mobileData";
import { confirm } from "../../ui/ask";
import { Button } from "../../ui/Button";
import { Card } from "../../ui/controls/Card";
import { Divider } from "../../ui/controls/Divider";
import { Labelled } from "../../ui/controls/Section";
import { Segmented } from "../../ui/controls/Segmented";
import { Toggle } from "../../ui/controls/Toggle";
import { PressableScale } from "../../ui/PressableScale";
import { Screen } from "../../ui/Screen";
import { ThemedText } from "../../ui/Text";
import { Spacing } from "../../ui/theme";
import { toast } from "../../ui/toast";
import type { ChatStorage } from "./chatStorage";
import { useStorage } from "./useStorage";

/** What the chats keep on this phone, and how much it may become. */
export function StorageScreen() {
  const { meId, total, chats, clear, clearAll, keepAtMost } = useStorage();

  const askToClearAll = async () => {
    if (!(await confirmClearing(t("Clear all media from this phone?"), t("Clear all")))) return;
    await clearAll();
    toast(t("Cleared"), "success");
  };

  return (
    <Screen header scroll>
      <Card style={styles.total}>
        <ThemedText type="title">{formatBytes(total)}</ThemedText>
        <ThemedText secondary style={styles.centered}>
          {t("Opened photos, videos, voice messages and files kept on this phone")}
        </ThemedText>
      </Card>
      <KeepAtMost onChange={keepAtMost} />
      {mobileData.isTold && <VoiceOnMobile />}
      <Labelled label={t("BY CHAT")}>
        {chats.length === 0 ? (
          <ThemedText secondary style={[styles.centered, styles.nothing]}>
            {t("No chat keeps anything on this phone right now.")}
          </ThemedText>
        ) : (
          <Card padded={false}>
            {chats.map((chat, index) => (
              <View key={chat.item.conversation.id}>
                {index > 0 && <Divider inset={TEXT_START} />}
                <ChatRow chat={chat} meId={meId} onClear={() => clear(chat.blobIds)} />
              </View>
            ))}
          </Card>
        )}
      </Labelled>
      {total > 0 && (
        <Button title={t("Clear all media")} variant="danger" icon="trash-outline" onPress={askToClearAll} />
      )}
    </Screen>
  );
}

function KeepAtMost({ onChange }: { onChange: (bytes: number) => void }) {
  const current = usePrefsStore(({ mediaKeepBytes }) => mediaKeepBytes);
  return (
    <Labelled label={t("KEEP AT MOST")}>
      <Segmented
        options={KEEP_OPTIONS}
        value={String(current)}
        onChange={(id) => onChange(Number(id))}
        style={styles.choices}
      />
      <ThemedText type="small" secondary style={styles.note}>
        {t("Past it, what was opened longest ago goes first. It downloads again when you open it.")}
      </ThemedText>
    </Labelled>
  );
}

/** "1 GB", not "1.0 GB". */
const KEEP_OPTIONS = MEDIA_KEEP_CHOICES.map((bytes) => ({
  id: String(bytes),
  label: formatBytes(bytes).replace(".0", ""),
}));

function VoiceOnMobile() {
  const { voiceOnMobile, set } = usePrefsStore();
  return (
    <Card style={styles.row}>
      <View style={styles.words}>
        <ThemedText>{t("Voice messages on mobile data")}</ThemedText>
        <ThemedText type="small" secondary>
          {voiceOnMobile
            ? t("They download as soon as you see them.")
            : t("They download when you tap them, unless you are on Wi‑Fi.")}
        </ThemedText>
      </View>
      <Toggle
        accessibilityLabel={t("Voice messages on mobile data")}
        value={voiceOnMobile}
        onValueChange={(isOn) => set({ voiceOnMobile: isOn })}
      />
    </Card>
  );
}

interface ChatRowProps {
  chat: ChatStorage<ConversationSummary>;
  meId: string;
  onClear: () => void;
}

function ChatRow({ chat: { item, bytes }, meId, onClear }: ChatRowProps) {
  const usersById = useUsersById();
  const title = conversationTitle(item.conversation, item.memberIds, usersById, meId);
  const size = formatBytes(bytes);

  const askToClear = async () => {
    if (!(await confirmClearing(t("Clear {title}’s media from this phone?", { title }), t("Clear")))) return;
    onClear();
    toast(t("Cleared"), "success");
  };
  return (
    <PressableScale
      accessibilityRole="button"
      accessibilityLabel={t("{title}, {size}", { title, size })}
      accessibilityHint={t("Clears its media from this phone")}
      scaleTo={0.99}
      onPress={askToClear}
      style={[styles.row, styles.chat]}
    >
      <ChatPicture {...{ item, title, usersById, meId }} size={PICTURE} />
      <ThemedText numberOfLines={1} style={styles.words}>
        {title}
      </ThemedText>
      <ThemedText secondary>{size}</ThemedText>
    </PressableScale>
  );
}

function confirmClearing(title: string, action: string) {
  const message = t("The messages stay. Photos, videos and files download again when you open them.");
  return confirm({ title, message, action, destructive: true });
}

const PICTURE = 36;
const TEXT_START = Spacing.three + PICTURE + Spacing.three;

const styles = StyleSheet.create({
  total: { alignItems: "center", gap: Spacing.one, paddingVertical: Spacing.four },
  centered: { textAlign: "center" },
  nothing: { paddingVertical: Spacing.three },
  choices: { margin: 0 },
  note: { marginHorizontal: Spacing.one },
  row: { alignItems: "center", flexDirection: "row", gap: Spacing.three },
  chat: { outlineOffset: -2, padding: Spacing.three },
  words: { flex: 1 },
});
