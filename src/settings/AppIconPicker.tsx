/*
 * Offers the app icons as a row of pictures and switches to the one tapped. A tap goes through
 * change, which asks first, then calls the platform, and moves the ring only once that call has
 * succeeded. The ring follows local state that starts from the platform's current icon.
 */
import { Image } from "expo-image";
import { useState } from "react";
import { StyleSheet, View } from "react-native";
import { errorMessage } from "../foundation/errorMessage";
import { msg, t } from "../foundation/i18n";
import { appIcon } from "../platform/appIcon";
import { confirm } from "../ui/ask";
import { choiceProps } from "../ui/choice";
import { PressableScale } from "../ui/PressableScale";
import { appIcons, type Picture } from "../ui/pictures";
import { ThemedText } from "../ui/Text";
import { Radius, Spacing, useTheme } from "../ui/theme";
import { toast } from "../ui/toast";

interface AppIconChoice {
  /** As the system knows it; null for the usual one. */
  name: string | null;
  /**
   * Holds the message as marked by msg; it is translated with t while rendering. It also serves as
   * the React key, as name can be null.
   */
  label: string;
  picture: Picture;
}

/**
 * The names are handed to appIcon.change as they stand and compared with appIcon.current, so they
 * must match what the platform uses.
 */
const ICONS: readonly AppIconChoice[] = [
  { name: null, label: msg("Classic"), picture: appIcons.classic },
  { name: "Ocean", label: msg("Ocean"), picture: appIcons.ocean },
  { name: "Sunset", label: msg("Sunset"), picture: appIcons.sunset },
  { name: "Forest", label: msg("Forest"), picture: appIcons.forest },
  { name: "Daylight", label: msg("Daylight"), picture: appIcons.daylight },
];

export function AppIconPicker() {
  const theme = useTheme();
  const [current, setCurrent] = useState(appIcon.current);

  const change = async ({ name }: AppIconChoice) => {
    // Tapping the icon already in use asks nothing and changes nothing.
    if (name === current) return;
    const isSure = await confirm({
      title: t("Change the app icon?"),
      message: t(
        "Tolvex closes to switch its icon. If it was on your home screen, add it back from the app list.",
      ),
      action: t("Change"),
    });
    if (!isSure) return;
    try {
      // The prompt warns that the app closes for this, so don't count on the lines below being
      // reached. If the call throws, current keeps its value and the ring stays on the old icon.
      await appIcon.change(name);
      setCurrent(name);
      toast(t("Icon changed"), "success");
    } catch (error) {
      toast(errorMessage(error), "error");
    }
  };

  return (
    <View style={styles.row}>
      {ICONS.map((icon) => {
        // Both sides are null for the usual icon, so it is marked as well. The others keep a
        // transparent border of equal width, so the pictures don't shift when the choice moves.
        const isChosen = icon.name === current;
        const label = t(icon.label);
        return (
          <PressableScale
            key={icon.label}
            {...choiceProps(isChosen)}
            accessibilityLabel={t("{label} app icon", { label })}
            haptic="selection"
            onPress={() => void change(icon)}
            style={styles.choice}
          >
            <View style={[styles.ring, { borderColor: isChosen ? theme.accent : "transparent" }]}>
              <Image accessibilityLabel="" source={icon.picture} style={styles.picture} />
            </View>
            <ThemedText type="caption" secondary={!isChosen} numberOfLines={1}>
              {label}
            </ThemedText>
          </PressableScale>
        );
      })}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: "row", gap: Spacing.one, justifyContent: "space-between" },
  choice: { alignItems: "center", flex: 1, gap: Spacing.one },
  ring: {
    alignSelf: "stretch",
    aspectRatio: 1,
    borderRadius: Radius.lg,
    borderWidth: 2,
    maxWidth: 64,
    padding: 3,
  },
  picture: { borderRadius: Radius.md, flex: 1 },
});
