import { StyleSheet, View } from "react-native";
import { choiceProps } from "../../ui/choice";
import { EdgeScroll } from "../../ui/EdgeScroll";
import { OnceMark } from "../../ui/OnceMark";
import { PlayBadge } from "../../ui/PlayBadge";
import { PressableScale } from "../../ui/PressableScale";
import { Radius, Spacing, useTheme } from "../../ui/theme";
import { useChipInView } from "../../ui/useChipInView";
import { OnBlack } from "../EditorFrame";
import { DraftPicture } from "./DraftPicture";
import { type ComposeDraft, shownPhoto } from "./drafts";

interface DraftStripProps {
  drafts: readonly ComposeDraft[];
  /** Of the one in sight. */
  place: number;
  labelOf: (drafts: readonly ComposeDraft[], place: number) => string;
  onTurn: (place: number) => void;
}

const SIDE = 52;

/** All drafts in small, to go from one to another. */
export function DraftStrip({ drafts, place, labelOf, onTurn }: DraftStripProps) {
  const theme = useTheme("dark");
  const { scrollProps, chipProps } = useChipInView(drafts[place].key);
  return (
    <EdgeScroll
      {...scrollProps}
      inset={0}
      keyboardShouldPersistTaps="always"
      contentContainerStyle={styles.strip}
    >
      {drafts.map((draft, index) => {
        const uri = draft.kind === "image" ? shownPhoto(draft).uri : draft.picked.thumbUri;
        return (
          <View key={draft.key} {...chipProps(draft.key)}>
            <PressableScale
              {...choiceProps(index === place)}
              accessibilityLabel={labelOf(drafts, index)}
              haptic="selection"
              onPress={() => onTurn(index)}
              style={[styles.draft, index === place && { borderColor: theme.accent }]}
            >
              {uri && <DraftPicture uri={uri} covers />}
              {draft.kind === "video" && <PlayBadge size={22} />}
              {draft.viewOnce && (
                <View style={styles.once}>
                  <OnceMark size={14} color={OnBlack.ink} fill={theme.accent} />
                </View>
              )}
            </PressableScale>
          </View>
        );
      })}
    </EdgeScroll>
  );
}

const styles = StyleSheet.create({
  strip: { flexGrow: 1, gap: Spacing.two, justifyContent: "center", paddingHorizontal: Spacing.three },
  draft: {
    backgroundColor: OnBlack.button,
    borderColor: "transparent",
    borderRadius: Radius.sm,
    borderWidth: 2,
    height: SIDE,
    overflow: "hidden",
    width: SIDE,
  },
  once: { position: "absolute", right: 3, top: 3 },
});
