/*
 * Lets the person pick a wallpaper, either for all chats or for a single one, in a grid that
 * starts with "None". `conversationId` decides which: a chat also gets the switch that uses its
 * wallpaper everywhere and the colour of the person's own bubbles. Choices go straight to
 * `useWallpaperChoice` or the preferences, and the tiles show what comes back from there. The
 * sheet has nothing to save, so closing it changes nothing.
 */
import { Image } from "expo-image";
import { ScrollView, StyleSheet, View } from "react-native";
import { t } from "../foundation/i18n";
import { usePrefsStore } from "../foundation/prefs";
import { AccentSwatches } from "../ui/AccentSwatches";
import { WALLPAPERS, type Wallpaper } from "../ui/art";
import { choiceProps } from "../ui/choice";
import { Toggle } from "../ui/controls/Toggle";
import { Icon } from "../ui/Icon";
import { PressableScale } from "../ui/PressableScale";
import { BottomSheet, SheetScroll } from "../ui/Sheet";
import { ThemedText } from "../ui/Text";
import { Radius, Spacing, useTheme } from "../ui/theme";
import { useWallpaperChoice } from "./wallpapers";

interface WallpaperSheetProps {
  /** Null for the wallpaper of all chats. */
  conversationId: string | null;
  visible: boolean;
  onClose: () => void;
}

/** Every choice counts as soon as it is tapped. */
export function WallpaperSheet({ conversationId, visible, onClose }: WallpaperSheetProps) {
  // No wallpaper is an id of null here. The grid puts a null entry before `WALLPAPERS`, so "None"
  // is marked when `currentId` is null, and tapping it calls `pick(null)`.
  const { currentId, isForAll, pick, setForAll } = useWallpaperChoice(conversationId);
  // The sheet leaves scrolling to the `ScrollView` inside, since the grid can be taller than the
  // screen.
  return (
    <BottomSheet ownScroll visible={visible} title={t("Wallpaper")} onClose={onClose}>
      <SheetScroll>
        <ScrollView contentContainerStyle={styles.content}>
          <View style={styles.grid}>
            {[null, ...WALLPAPERS].map((wallpaper) => (
              <Choice
                key={wallpaper?.id ?? "none"}
                wallpaper={wallpaper}
                isChosen={currentId === (wallpaper?.id ?? null)}
                onPress={() => pick(wallpaper?.id ?? null)}
              />
            ))}
          </View>
          {conversationId === null ? (
            <ThemedText type="small" secondary>
              {t("Every chat uses it unless you pick one in the chat's details. Only on this phone.")}
            </ThemedText>
          ) : (
            <>
              <View style={styles.forAll}>
                <View style={styles.words}>
                  <ThemedText>{t("Use for all my chats")}</ThemedText>
                  <ThemedText type="small" secondary>
                    {t("Chats with their own wallpaper keep it. Only on this phone.")}
                  </ThemedText>
                </View>
                <Toggle
                  accessibilityLabel={t("Use for all my chats")}
                  value={isForAll}
                  onValueChange={setForAll}
                />
              </View>
              <BubbleColor conversationId={conversationId} />
            </>
          )}
        </ScrollView>
      </SheetScroll>
    </BottomSheet>
  );
}

interface ChoiceProps {
  /**
   * Null for the "None" tile, which shows an icon in place of a picture.
   */
  wallpaper: Wallpaper | null;
  isChosen: boolean;
  onPress: () => void;
}

/**
 * The choice is marked by the border and a check as well as for screen readers. The border is 2
 * wide in both states and only changes colour, so the picture doesn't shift when it is picked.
 */
function Choice({ wallpaper, isChosen, onPress }: ChoiceProps) {
  const theme = useTheme();
  // Serves as caption and as the label of the whole tile. The picture's own label is empty, so
  // that it adds nothing to what is read out.
  const name = wallpaper?.name ?? t("None");
  return (
    <PressableScale
      {...choiceProps(isChosen)}
      accessibilityLabel={name}
      haptic="selection"
      onPress={onPress}
      style={styles.choice}
    >
      <View
        style={[
          styles.picture,
          { backgroundColor: theme.surface, borderColor: isChosen ? theme.accent : theme.border },
        ]}
      >
        {wallpaper ? (
          <Image
            accessibilityLabel=""
            source={wallpaper.source}
            contentFit="cover"
            style={StyleSheet.absoluteFill}
          />
        ) : (
          <Icon name="ban-outline" size={22} color={theme.textSecondary} />
        )}
        {isChosen && (
          <View style={[styles.check, { backgroundColor: theme.accent }]}>
            <Icon name="checkmark" size={13} color={theme.onAccent} />
          </View>
        )}
      </View>
      <ThemedText numberOfLines={2} type="caption" secondary style={styles.name}>
        {name}
      </ThemedText>
    </PressableScale>
  );
}

function BubbleColor({ conversationId }: { conversationId: string }) {
  // Picks out this chat's entry alone, so a new colour in another chat doesn't render this one
  // again. Undefined means that the chat has no colour of its own.
  const accent = usePrefsStore(({ bubbleColors }) => bubbleColors[conversationId]);
  const setBubbleColor = usePrefsStore((prefs) => prefs.setBubbleColor);
  // A missing colour is passed on as null, and `allowDefault` offers that state among the
  // swatches. A tap stores the name under this chat's id, leaving the wallpaper as it is.
  return (
    <View style={styles.colors}>
      <ThemedText type="caption" secondary>
        {t("My bubbles in this chat")}
      </ThemedText>
      <AccentSwatches
        allowDefault
        value={accent ?? null}
        onChange={(name) => setBubbleColor(conversationId, name)}
      />
    </View>
  );
}

/**
 * A tile takes 20% of the width, so five fit in a row. The grid's margin of -4 cancels the tiles'
 * padding of 4, which lines the outer pictures up with the text. With 320 of content the grid is
 * 328 wide and a tile 65.6; less 8 of padding, the picture is 57.6 wide and, at a ratio of 0.6, 96
 * high.
 */
const styles = StyleSheet.create({
  content: { gap: Spacing.three, paddingBottom: Spacing.two, paddingHorizontal: Spacing.four },
  grid: { flexDirection: "row", flexWrap: "wrap", marginHorizontal: -4, rowGap: 12 },
  choice: { gap: 4, paddingHorizontal: 4, width: "20%" },
  picture: {
    alignItems: "center",
    aspectRatio: 0.6,
    borderRadius: Radius.sm,
    borderWidth: 2,
    justifyContent: "center",
    overflow: "hidden",
  },
  check: {
    alignItems: "center",
    borderRadius: Radius.pill,
    bottom: 4,
    height: 20,
    justifyContent: "center",
    position: "absolute",
    right: 4,
    width: 20,
  },
  name: { textAlign: "center" },
  forAll: { alignItems: "center", flexDirection: "row", gap: Spacing.three },
  words: { flex: 1 },
  colors: { gap: Spacing.two },
});
