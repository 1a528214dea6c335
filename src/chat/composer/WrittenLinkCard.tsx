/*
 * Shows the preview of the first link in the text above the composer's field. The link is read
 * from the writing store and handed to the preview maker, whose `ready` store brings back the page
 * to draw. Dismissing goes to the maker as well, which then empties that store.
 */
import { useEffect } from "react";
import { StyleSheet } from "react-native";
import Animated, { FadeInDown, FadeOutUp } from "react-native-reanimated";
import { useStore } from "zustand";
import { LinkPreviewCard } from "../../bubbles/LinkPreviewCard";
import { outgoingFile } from "../../media-pipeline/outgoingFile";
import { Spacing, useTheme } from "../../ui/theme";
import { firstUrl } from "./linkPreview";
import type { PreviewMaker } from "./PreviewMaker";
import type { Writing } from "./Writing";

interface WrittenLinkCardProps {
  writing: Writing;
  previews: PreviewMaker;
  isOn: boolean;
}

/** The page behind the first link of the text, as it will go along. */
export function WrittenLinkCard({ writing, previews, isOn }: WrittenLinkCardProps) {
  const theme = useTheme();
  // The selector gives a string or null, so letters typed elsewhere in the text don't draw the
  // card again. Switched off, it gives null, which drops the preview.
  const link = useStore(writing.state, ({ text }) => (isOn ? firstUrl(text) : null));
  const preview = useStore(previews.ready);
  useEffect(() => previews.follow(link), [previews, link]);
  // Releases a picture still staged when the card goes or gets another maker. One already taken
  // for sending is out of its reach.
  useEffect(() => () => previews.forget(), [previews]);
  if (!preview) return null;
  return (
    <Animated.View entering={FadeInDown.duration(180)} exiting={FadeOutUp.duration(140)} style={styles.card}>
      <LinkPreviewCard
        preview={preview}
        image={preview.image && outgoingFile(preview.image).attachment}
        textColor={theme.text}
        secondaryColor={theme.textSecondary}
        background={theme.surface}
        accent={theme.accent}
        onDismiss={() => previews.dismiss()}
      />
    </Animated.View>
  );
}

const styles = StyleSheet.create({ card: { maxWidth: 560, paddingBottom: Spacing.two } });
