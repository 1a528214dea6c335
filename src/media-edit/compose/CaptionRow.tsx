/*
 * Draws the composer's bottom row: the view-once switch, the caption field and the send button. It
 * holds no caption or draft itself; all of that comes from the composer state, and every change
 * goes back through the composer's functions. What it adds is the decision when the field may be
 * edited, when sending is possible and what the keys do.
 */
import { type ComponentRef, useRef } from "react";
import { StyleSheet, type TextInput, View } from "react-native";
import { excessOf } from "../../foundation/excess";
import { t } from "../../foundation/i18n";
import type { WritingKey } from "../../platform/contracts";
import { WritingField } from "../../platform/WritingField";
import { Excess } from "../../ui/Excess";
import { IconButton } from "../../ui/IconButton";
import { Fonts, Spacing } from "../../ui/theme";
import { OnBlack } from "../EditorFrame";
import { OnceSwitch } from "./ComposeSwitches";
import { sendLabel } from "./drafts";
import type { ComposerState } from "./useComposer";

const LONGEST_CAPTION = 1024;

export function CaptionRow({ composer }: { composer: ComposerState }) {
  const { drafts, coming, current, caption, isAllOnce, canBeOnce, status } = composer;
  const isBusy = status !== null;
  // Two different locks: a running task stops both typing and sending, while drafts that all go as
  // view once only close the caption field and can still be sent.
  const isLocked = isBusy || isAllOnce;
  const excess = excessOf(caption, LONGEST_CAPTION);
  // Sending waits until no picked item is still being prepared, or the ones that come late would
  // be left out. A caption over the limit blocks it too: the text is kept and not cut.
  const canSend = !isBusy && coming === 0 && excess === 0;
  const field = useRef<ComponentRef<typeof TextInput>>(null);
  // The result says whether the key was used up here. Enter counts as used even when canSend is
  // false, so it does nothing then; other keys return false.
  const takeKey = (key: WritingKey) => {
    if (key === "Enter") canSend && void composer.send();
    // It closes the composer, but not at once while somebody writes.
    else if (key === "Escape" && caption) field.current?.blur();
    else if (key === "Escape") void composer.close();
    else return false;
    return true;
  };
  return (
    <View style={styles.row}>
      {canBeOnce && current && (
        <OnceSwitch on={current.viewOnce} disabled={isBusy} onPress={composer.toggleViewOnce} />
      )}
      <WritingField
        ref={field}
        accessibilityLabel={t("Caption")}
        placeholder={isAllOnce ? t("View once goes without a caption") : t("Add a caption…")}
        placeholderTextColor="rgba(255,255,255,0.7)"
        selectionColor={OnBlack.ink}
        editable={!isLocked}
        value={caption}
        onChangeText={composer.setCaption}
        onKey={takeKey}
        style={[styles.field, isLocked && styles.locked]}
      />
      <View>
        <Excess count={excess} />
        <IconButton
          icon="send"
          size={48}
          iconSize={20}
          variant="accent"
          accessibilityLabel={sendLabel(drafts)}
          disabled={!canSend}
          onPress={composer.send}
        />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  row: {
    alignItems: "flex-end",
    flexDirection: "row",
    gap: Spacing.two,
    paddingHorizontal: Spacing.three,
  },
  field: {
    backgroundColor: OnBlack.button,
    borderRadius: 24,
    color: OnBlack.ink,
    flex: 1,
    fontFamily: Fonts.regular,
    fontSize: 16,
    lineHeight: 22,
    maxHeight: 118,
    minHeight: 48,
    minWidth: 0,
    paddingHorizontal: Spacing.three,
    paddingVertical: 13,
  },
  locked: { opacity: 0.6 },
});
