/*
 * Shows a chat's pinned messages as a scrolling list in a bottom sheet. Each row holds a preview
 * of the message, and pressing it closes the sheet and hands the message id to the caller for the
 * jump. Nothing is read or written here: the items come in as props, and unpinning goes back out
 * through a callback, so the list gets shorter only when the caller passes fewer items.
 */
import { ScrollView, StyleSheet, View } from "react-native";
import type { Message, Pin } from "../../db/messageQueries";
import { t } from "../../foundation/i18n";
import { previewText } from "../../model/contentRules";
import { Icon } from "../../ui/Icon";
import { PressableScale } from "../../ui/PressableScale";
import { BottomSheet, SheetRow, SheetScroll } from "../../ui/Sheet";
import { ThemedText } from "../../ui/Text";
import { Fonts, Radius, Spacing, useTheme } from "../../ui/theme";

/**
 * Rows are drawn from the message alone and keyed by its id, so a message should appear once in a
 * list of these.
 */
export interface PinnedItem {
  pin: Pin;
  message: Message;
}

interface PinnedSheetProps {
  visible: boolean;
  items: readonly PinnedItem[];
  onJump: (messageId: string) => void;
  /**
   * Left out where the person may not unpin: the rows then have no Unpin button.
   */
  onUnpin?: (messageId: string) => void;
  onClose: () => void;
}

export function PinnedSheet({ visible, items, onJump, onUnpin, onClose }: PinnedSheetProps) {
  const theme = useTheme();
  return (
    <BottomSheet ownScroll visible={visible} onClose={onClose} title={t("Pinned messages")}>
      <SheetScroll>
        <ScrollView style={styles.list}>
          {items.map(({ message }) => (
            <View key={message.id} style={styles.row}>
              <View style={styles.pin}>
                <SheetRow
                  label={pinPreview(message)}
                  icon={
                    <View style={[styles.tile, { backgroundColor: theme.accentSoft }]}>
                      <Icon name="pin" size={16} color={theme.accent} />
                    </View>
                  }
                  onPress={() => {
                    // Closing is asked for first, so the owner has already been told to put the
                    // sheet away when the jump begins.
                    onClose();
                    onJump(message.id);
                  }}
                />
              </View>
              {onUnpin && (
                <PressableScale
                  accessibilityRole="button"
                  onPress={() => onUnpin(message.id)}
                  style={styles.unpin}
                >
                  <ThemedText type="small" style={[styles.unpinText, { color: theme.accent }]}>
                    {t("Unpin")}
                  </ThemedText>
                </PressableScale>
              )}
            </View>
          ))}
        </ScrollView>
      </SheetScroll>
    </BottomSheet>
  );
}

/**
 * Hands the translator on to previewText, which picks the words by the message's kind.
 */
export function pinPreview({ kind, content }: Message): string {
  return previewText(kind, content, t);
}

const styles = StyleSheet.create({
  list: { maxHeight: 480 },
  tile: { alignItems: "center", borderRadius: Radius.sm, height: 34, justifyContent: "center", width: 34 },
  row: { alignItems: "center", flexDirection: "row" },
  pin: { flex: 1 },
  unpin: { justifyContent: "center", minHeight: 44, paddingHorizontal: Spacing.four },
  unpinText: { fontFamily: Fonts.semibold },
});
