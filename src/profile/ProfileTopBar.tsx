import { router } from "expo-router";
import { StyleSheet, View } from "react-native";
import Animated, { Extrapolation, interpolate, useAnimatedStyle } from "react-native-reanimated";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { t } from "../foundation/i18n";
import { IconButton } from "../ui/IconButton";
import { TypeScale } from "../ui/Text";
import { Spacing, useTheme } from "../ui/theme";
import { useLeavePage } from "../ui/useLeavePage";
import { BAR_HEIGHT, type CoverScroll } from "./useCoverScroll";

interface ProfileTopBarProps {
  name: string;
  isMe: boolean;
  scroll: CoverScroll;
}

const FADE_LENGTH = 30;
const BUTTON = 44;

/** Two buttons over the cover. Once that has gone they stand on a bar, with the name between them. */
export function ProfileTopBar({ name, isMe, scroll }: ProfileTopBarProps) {
  const theme = useTheme();
  const { top } = useSafeAreaInsets();
  const leave = useLeavePage();
  const { offset, threshold, pastCover } = scroll;
  const fade = useAnimatedStyle(() => ({
    opacity: interpolate(offset.value, [threshold - FADE_LENGTH, threshold], [0, 1], Extrapolation.CLAMP),
  }));
  const look = { variant: pastCover ? "plain" : "glass", color: theme.text } as const;
  return (
    <View style={[styles.bar, { height: top + BAR_HEIGHT, paddingTop: top }]}>
      <Animated.View
        style={[
          StyleSheet.absoluteFill,
          styles.fill,
          { backgroundColor: theme.background, borderColor: theme.border },
          fade,
        ]}
      />
      <IconButton icon="arrow-back" {...look} accessibilityLabel={t("Back")} onPress={leave} />
      {/* For screen readers the name stands on the page. */}
      <Animated.Text
        aria-hidden
        numberOfLines={1}
        style={[TypeScale.subtitle, styles.name, { color: theme.text }, fade]}
      >
        {name}
      </Animated.Text>
      {isMe ? (
        <IconButton
          icon="pencil"
          {...look}
          iconSize={20}
          accessibilityLabel={t("Edit profile")}
          onPress={() => router.navigate("/profile/edit")}
        />
      ) : (
        <View style={styles.blank} />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  bar: {
    alignItems: "center",
    flexDirection: "row",
    gap: Spacing.two,
    left: 0,
    paddingHorizontal: Spacing.three,
    pointerEvents: "box-none",
    position: "absolute",
    right: 0,
    top: 0,
  },
  fill: { borderBottomWidth: StyleSheet.hairlineWidth, pointerEvents: "none" },
  name: { flex: 1, pointerEvents: "none", textAlign: "center" },
  blank: { width: BUTTON },
});
