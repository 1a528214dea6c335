/*
 * Holds the controls below a moment in the making: colours for words or a caption for a photo,
 * then the audience, the share button and notes on who will get it. All values and setters come
 * from the composer; only the panel's measured height is kept here. The stage decides which text
 * is measured against which limit, and too long a text blocks sharing and is explained in the
 * notes.
 */
import { type ComponentRef, useRef, useState } from "react";
import { StyleSheet, type TextInput, type TextStyle, View } from "react-native";
import Animated, { FadeInUp } from "react-native-reanimated";
import { useAuthStore } from "../../auth/authStore";
import { useUsersById } from "../../db/useUsersById";
import { excessOf, excessText } from "../../foundation/excess";
import { t } from "../../foundation/i18n";
import { LIMITS } from "../../model/limits";
import { WritingField } from "../../platform/WritingField";
import { Button } from "../../ui/Button";
import { Icon } from "../../ui/Icon";
import { useBottomSpace } from "../../ui/layout";
import { ThemedText } from "../../ui/Text";
import { Fonts, Radius, Spacing } from "../../ui/theme";
import { useToastsAbove } from "../../ui/useToastsAbove";
import { AudiencePicker } from "./AudiencePicker";
import { audienceNote, privacyLine } from "./audienceTexts";
import { Swatches } from "./Swatches";
import type { MomentComposer } from "./useComposer";

/** At the foot of what is being made: for whom, and who could read it. */
export function Panel({ composer }: { composer: MomentComposer }) {
  // A progress of null means that nothing is being shared. It is compared with null and not just
  // tested, because a progress of 0 already has to lock the audience and show the button as
  // loading.
  const { stage, audience, closeCount, isListKnown, progress } = composer;
  // Only the text of the current stage counts, so a caption that is too long does not hold back a
  // moment of words. Above zero, the button is off and the notes say by how much.
  const excess =
    stage === "text"
      ? excessOf(composer.text, LIMITS.MAX_MOMENT_TEXT_CHARS)
      : excessOf(composer.caption, LIMITS.MAX_MOMENT_CAPTION_CHARS);
  const paddingBottom = useBottomSpace();
  const caption = useRef<ComponentRef<typeof TextInput>>(null);
  // Zero until the first layout, then kept up to date as the caption grows or a note appears, so
  // that useToastsAbove works with the real height.
  const [height, setHeight] = useState(0);
  useToastsAbove(height);
  return (
    <Animated.View
      entering={FadeInUp.duration(260)}
      onLayout={({ nativeEvent }) => setHeight(nativeEvent.layout.height)}
      style={[styles.panel, { paddingBottom }]}
    >
      {stage === "text" ? (
        <Swatches value={composer.background} onChange={composer.setBackground} />
      ) : (
        <WritingField
          ref={caption}
          accessibilityLabel={t("Add a caption…")}
          placeholder={t("Add a caption…")}
          placeholderTextColor="rgba(255,255,255,0.75)"
          selectionColor={WHITE}
          value={composer.caption}
          onChangeText={composer.setCaption}
          onKey={() => false}
          style={styles.caption}
        />
      )}
      <AudiencePicker value={audience} onChange={composer.setAudience} disabled={progress !== null} />
      <Button
        title={t("Share Moment")}
        icon="sparkles"
        size="lg"
        variant={stage === "photo" ? "primary" : "secondary"}
        loading={progress !== null}
        disabled={!composer.canShare || excess > 0}
        onPress={() => void composer.share()}
      />
      <View accessibilityLiveRegion="polite" style={styles.notes}>
        {excess > 0 && (
          <ThemedText type="bodyStrong" style={styles.excess}>
            {excessText(excess)}
          </ThemedText>
        )}
        <ThemedText type="small" style={styles.note}>
          {audienceNote(audience, closeCount, isListKnown)}
        </ThemedText>
        <PrivacyLine composer={composer} />
      </View>
    </Animated.View>
  );
}

/**
 * Tells how the moment would travel under the current plan, with a closed lock only if the plan is
 * sealed. A missing plan gets the open one, provided there is a line to show at all.
 */
function PrivacyLine({ composer: { plan } }: { composer: MomentComposer }) {
  const meId = useAuthStore(({ me }) => me?.id ?? "");
  // The hook inside this call has to run on every render, so it must stay above the early return.
  const line = privacyLine(plan, meId, useUsersById());
  if (!line) return null;
  return (
    <ThemedText type="small" style={styles.note}>
      <Icon name={plan?.sealed ? "lock-closed" : "lock-open"} size={12} color={SOFT_WHITE} /> {line}
    </ThemedText>
  );
}

const WHITE = "#FFFFFF";
const SOFT_WHITE = "rgba(255,255,255,0.86)";

/**
 * One line of the caption needs 22 + 2 * 13 = 48, which is its least height. At 120 there is room
 * for four lines, 4 * 22 + 26 = 114, and a longer caption scrolls inside the field. Beyond a width
 * of 520 the panel stays centred.
 */
const styles = StyleSheet.create({
  panel: {
    alignSelf: "center",
    gap: 12,
    maxWidth: 520,
    paddingHorizontal: Spacing.three,
    paddingTop: Spacing.two,
    width: "100%",
  },
  caption: {
    backgroundColor: "rgba(0,0,0,0.42)",
    borderRadius: Radius.lg,
    color: WHITE,
    fontFamily: Fonts.regular,
    fontSize: 16,
    lineHeight: 22,
    maxHeight: 120,
    minHeight: 48,
    paddingHorizontal: Spacing.three,
    paddingVertical: 13,
  },
  notes: { gap: Spacing.one },
  excess: { color: WHITE, textAlign: "center" },
  // No last word stands alone, in browsers.
  note: { color: SOFT_WHITE, textAlign: "center", textWrap: "balance" } as TextStyle,
});
