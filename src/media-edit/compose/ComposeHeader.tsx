/*
 * Draws the top of the composer: a row of tools for the current draft, and below it the position
 * among the drafts and the chat's title. The title comes from the live facts of the conversation,
 * everything else from the composer state. The tools only call the composer's functions, which
 * change the drafts; the header then follows from the new state.
 */
import { StyleSheet, Text, View } from "react-native";
import { useAuthStore } from "../../auth/authStore";
import { useLiveFacts } from "../../chats/useLiveFacts";
import { t } from "../../foundation/i18n";
import { FittingText } from "../../platform/FittingText";
import { videoTools } from "../../platform/videoTools";
import type { IconName } from "../../ui/Icon";
import { IconButton } from "../../ui/IconButton";
import { Fonts, Spacing } from "../../ui/theme";
import { OnBlack } from "../EditorFrame";
import { HdSwitch } from "./ComposeSwitches";
import { photoToEdit } from "./drafts";
import type { ComposerState } from "./useComposer";

interface ComposeHeaderProps {
  composer: ComposerState;
  conversationId: string;
}

/** For whom it is, and what can be done with the draft in sight. */
export function ComposeHeader({ composer, conversationId }: ComposeHeaderProps) {
  const meId = useAuthStore(({ me }) => me?.id ?? "");
  const { title } = useLiveFacts(conversationId, meId);
  // The place counts from zero, so the first of three drafts reads "1 of 3". With a single draft
  // the text is empty but its side stays, which keeps the title centered.
  const { drafts, place } = composer;
  return (
    <View>
      <Tools composer={composer} />
      <View style={styles.line}>
        <View style={styles.side}>
          <FittingText accessibilityLiveRegion="polite" minimumFontScale={0.6} style={styles.words}>
            {drafts.length > 1 ? t("{value} of {length}", { value: place + 1, length: drafts.length }) : ""}
          </FittingText>
        </View>
        <Text accessibilityRole="header" numberOfLines={1} style={[styles.words, styles.chat]}>
          {title}
        </Text>
        <View style={styles.side} />
      </View>
    </View>
  );
}

/**
 * Offers only what fits the draft: turning, cropping and drawing need a photo that photoToEdit
 * accepts, cutting needs a video and a platform that can trim, and removing needs any current
 * draft. The HD switch hangs on hd not being null instead, since false means that it is off and
 * must still be shown.
 */
function Tools({ composer }: { composer: ComposerState }) {
  const { current, hd, status } = composer;
  // This is the composer's own status, without the text about items still being prepared. So
  // drafts that are ready can be edited while others are on their way. Close stays enabled even
  // when the composer is busy.
  const isBusy = status !== null;
  return (
    <View style={styles.header}>
      <HeaderButton icon="close" label={t("Close")} onPress={composer.close} />
      <View style={styles.gap} />
      {hd !== null && <HdSwitch on={hd} onPress={composer.toggleHd} />}
      {current && photoToEdit(current) && (
        <>
          <HeaderButton
            icon="refresh"
            label={t("Rotate photo")}
            disabled={isBusy}
            onPress={composer.turnPhoto}
          />
          <HeaderButton icon="crop" label={t("Crop photo")} disabled={isBusy} onPress={composer.startCrop} />
          <HeaderButton
            icon="brush"
            label={t("Draw on the photo")}
            disabled={isBusy}
            onPress={composer.startDrawing}
          />
        </>
      )}
      {current?.kind === "video" && videoTools.canTrimVideos && (
        <HeaderButton icon="cut" label={t("Cut video")} disabled={isBusy} onPress={composer.startTrim} />
      )}
      {current && (
        <HeaderButton
          key={current.key} // or a second tap would remove the next one, too
          icon="trash-outline"
          label={current.kind === "video" ? t("Remove this video") : t("Remove this photo")}
          disabled={isBusy}
          onPress={composer.remove}
        />
      )}
    </View>
  );
}

interface HeaderButtonProps {
  icon: IconName;
  label: string;
  disabled?: boolean;
  onPress: () => void;
}

/**
 * The button shows just the icon, so the label is the only name a screen reader gets for it.
 */
function HeaderButton({ icon, label, disabled, onPress }: HeaderButtonProps) {
  return (
    <IconButton
      icon={icon}
      size={40}
      variant="plain"
      color={OnBlack.ink}
      accessibilityLabel={label}
      disabled={disabled}
      onPress={onPress}
      style={styles.button}
    />
  );
}

const styles = StyleSheet.create({
  header: { alignItems: "center", flexDirection: "row", gap: Spacing.two, paddingHorizontal: 12 },
  gap: { flex: 1 },
  line: { flexDirection: "row", gap: Spacing.two, paddingHorizontal: Spacing.three, paddingTop: Spacing.two },
  // As wide on the right, so that the name stands in the middle.
  side: { flexBasis: 64, flexGrow: 1 },
  words: { color: OnBlack.ink, fontFamily: Fonts.semibold, fontSize: 15 },
  chat: { flexShrink: 1 },
  button: { backgroundColor: OnBlack.button },
});
