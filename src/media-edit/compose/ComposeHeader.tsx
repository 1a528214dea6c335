import { StyleSheet, View } from "react-native";
import { t } from "../../foundation/i18n";
import { FittingText } from "../../platform/FittingText";
import { videoTools } from "../../platform/videoTools";
import type { IconName } from "../../ui/Icon";
import { IconButton } from "../../ui/IconButton";
import { Fonts, Spacing } from "../../ui/theme";
import { OnBlack } from "../EditorFrame";
import { HdSwitch } from "./ComposeSwitches";
import type { ComposerState } from "./useComposer";

interface ComposeHeaderProps {
  composer: ComposerState;
  onClose: () => void;
}

/** What can be done with the draft in sight. */
export function ComposeHeader({ composer, onClose }: ComposeHeaderProps) {
  const { drafts, place, current, hd, status } = composer;
  const isBusy = status !== null;
  return (
    <View style={styles.header}>
      <HeaderButton icon="close" label={t("Close")} onPress={onClose} />
      <View style={styles.middle}>
        <FittingText accessibilityLiveRegion="polite" minimumFontScale={0.6} style={styles.counter}>
          {drafts.length > 1 ? t("{value} of {length}", { value: place + 1, length: drafts.length }) : ""}
        </FittingText>
      </View>
      {hd !== null && <HdSwitch on={hd} onPress={composer.toggleHd} />}
      {current.kind === "image" ? (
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
      ) : (
        videoTools.canTrimVideos && (
          <HeaderButton icon="cut" label={t("Cut video")} disabled={isBusy} onPress={composer.startTrim} />
        )
      )}
      <HeaderButton
        icon="trash-outline"
        label={current.kind === "video" ? t("Remove this video") : t("Remove this photo")}
        disabled={isBusy}
        onPress={composer.remove}
      />
    </View>
  );
}

interface HeaderButtonProps {
  icon: IconName;
  label: string;
  disabled?: boolean;
  onPress: () => void;
}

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
  middle: { flex: 1, minWidth: 0 },
  counter: { color: OnBlack.ink, fontFamily: Fonts.semibold, fontSize: 15 },
  button: { backgroundColor: OnBlack.button },
});
