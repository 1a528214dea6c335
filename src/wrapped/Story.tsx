/*
 * Plays a chat's year as a row of slides, with progress bars, a close button and areas to tap for
 * going back and on. The stats decide which slides there are, and useSlides holds the place among
 * them. Its position drives both the bars and the backdrop. Slides take no props: they read the
 * year and their colours from the two contexts around them. The footer comes with the last slide
 * only.
 */
import { type ComponentType, useMemo } from "react";
import { Pressable, StyleSheet, Text, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { useAuthStore } from "../auth/authStore";
import { useLiveFacts } from "../chats/useLiveFacts";
import { db } from "../db/connection";
import { t } from "../foundation/i18n";
import { firstNameOf } from "../people/names";
import { Fitted } from "../ui/Fitted";
import { IconButton } from "../ui/IconButton";
import { ProgressBars } from "../ui/ProgressBars";
import { Fonts, Spacing } from "../ui/theme";
import { usePageKeys } from "../ui/usePageKeys";
import { Backdrop } from "./Backdrop";
import { Footer } from "./Footer";
import { colorsOf, SlideColorsContext } from "./slideColors";
import { type SlideKey, slideKeys } from "./slideKeys";
import { AwardsSlide } from "./slides/AwardsSlide";
import { EmojiSlide } from "./slides/EmojiSlide";
import { EmptySlide } from "./slides/EmptySlide";
import { IntroSlide } from "./slides/IntroSlide";
import { MediaSlide } from "./slides/MediaSlide";
import { OutroSlide } from "./slides/OutroSlide";
import { PeopleSlide } from "./slides/PeopleSlide";
import { StreakSlide } from "./slides/StreakSlide";
import { TopSlide } from "./slides/TopSlide";
import { WhenSlide } from "./slides/WhenSlide";
import { useSlides } from "./useSlides";
import { WHITE } from "./words";
import type { WrappedStats } from "./wrappedOf";
import { type WrappedYear, WrappedYearContext } from "./wrappedYear";

/**
 * The type demands a component for each slide key, so a new key can't be left without one.
 */
const SLIDES: Record<SlideKey, ComponentType> = {
  empty: EmptySlide,
  intro: IntroSlide,
  people: PeopleSlide,
  when: WhenSlide,
  streak: StreakSlide,
  emoji: EmojiSlide,
  media: MediaSlide,
  top: TopSlide,
  awards: AwardsSlide,
  outro: OutroSlide,
};

interface StoryProps {
  conversationId: string;
  year: number;
  stats: WrappedStats;
  onLeave: () => void;
}

/** A year of a chat, slide by slide. */
export function Story({ conversationId, year, stats, onLeave }: StoryProps) {
  // Empty while nobody is signed in, since what follows needs a string.
  const meId = useAuthStore(({ me }) => me?.id ?? "");
  const facts = useLiveFacts(conversationId, meId);
  const { conversation, usersById } = facts;
  // The facts' title counts only once the conversation is there.
  const title = conversation ? facts.title : t("This chat");
  // Kept between renders, as a new object would make each reader of the context render again.
  // Names are read from the database, which doesn't announce changes here, so a new usersById is
  // what renews them.
  const wrapped = useMemo(
    (): WrappedYear => ({
      ...{ year, stats, title },
      // The person's own id becomes "You", and others go by their first name.
      nameOf: (userId) => (userId === meId ? t("You") : firstNameOf(db, userId)),
      userOf: (userId) => usersById.get(userId),
      isMe: (userId) => userId === meId,
    }),
    [year, stats, title, usersById, meId],
  );
  const keys = slideKeys(stats);
  // The number of slides follows from the stats, so the index is one into this same list of keys.
  const { index, isLast, position, next, previous } = useSlides(keys.length);
  // The keyboard uses the same two functions as the tap areas.
  usePageKeys({ onPrevious: previous, onNext: next });
  const insets = useSafeAreaInsets();
  const key = keys[index];
  const Slide = SLIDES[key];
  // Later children lie on top: backdrop, tap areas, then the column. The column and its header let
  // touches through, and the slide takes none, so a tap there lands on the areas behind, while the
  // close button and the footer get their own. The key on the backdrop and on the fitted content
  // mounts them anew for each slide, so nothing measured or moved is carried over.
  return (
    <WrappedYearContext value={wrapped}>
      <SlideColorsContext value={colorsOf(index)}>
        <Backdrop key={key} slide={key} index={index} position={position} />
        <View style={[StyleSheet.absoluteFill, styles.areas]}>
          <TapArea label={t("Previous")} part={1} onPress={previous} />
          <TapArea label={t("Next")} part={2} onPress={next} />
        </View>
        <View style={[styles.column, { paddingTop: insets.top + Spacing.two }]}>
          <View style={styles.top}>
            <ProgressBars count={keys.length} index={index} position={position} />
            <View style={styles.header}>
              <Text style={styles.label}>{t("Tolvex Wrapped")}</Text>
              <IconButton
                icon="close"
                variant="glass"
                size={38}
                accessibilityLabel={t("Close")}
                onPress={onLeave}
              />
            </View>
          </View>
          <View accessibilityLiveRegion="polite" style={styles.content}>
            <Fitted key={key}>
              <Slide />
            </Fitted>
          </View>
          {isLast && <Footer conversationId={conversationId} meId={meId} facts={facts} onLeave={onLeave} />}
        </View>
      </SlideColorsContext>
    </WrappedYearContext>
  );
}

interface TapAreaProps {
  label: string;
  /** Of the width. */
  part: number;
  onPress: () => void;
}

/**
 * Parts of 1 and 2 give a third of the width to going back and two thirds to going on: 130 and 260
 * of 390. The label is only read out, as nothing is drawn.
 */
function TapArea({ label, part, onPress }: TapAreaProps) {
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      onPress={onPress}
      style={[styles.area, { flex: part }]}
    />
  );
}

/**
 * The pointerEvents here are what keeps the tap areas within reach under the column. With
 * "box-none" a view ignores touches but its children don't, and with "none" both do.
 */
const styles = StyleSheet.create({
  areas: { flexDirection: "row" },
  // Drawn outside, the mark of the focus could not be seen.
  area: { borderRadius: 24, outlineColor: WHITE, outlineOffset: -8 },
  column: { flex: 1, pointerEvents: "box-none" },
  top: { gap: Spacing.two, paddingHorizontal: Spacing.three, pointerEvents: "box-none" },
  header: {
    alignItems: "center",
    flexDirection: "row",
    justifyContent: "space-between",
    pointerEvents: "box-none",
  },
  label: { color: WHITE, fontFamily: Fonts.displaySemibold, fontSize: 13, pointerEvents: "none" },
  content: { flex: 1, pointerEvents: "none" },
});
