import type { ReactNode } from "react";
import { ScrollView, StyleSheet, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { KeyboardSpacer } from "./keyboard";
import { NavigationBarScrim } from "./NavigationBarScrim";
import { Spacing, useTheme } from "./theme";
import { useDesktop } from "./useDesktop";

interface ScreenProps {
  children?: ReactNode;
  scroll?: boolean;
  padded?: boolean;
  /** A navigation header stands above and already covers the top inset. */
  header?: boolean;
  /** The root page of a tab: the tab bar covers the bottom inset. */
  tab?: boolean;
}

/** The frame of an ordinary page: clear of the system's bars and of the keyboard. */
export function Screen({
  children,
  scroll = false,
  padded = true,
  header = false,
  tab = false,
}: ScreenProps) {
  const theme = useTheme();
  const insets = useSafeAreaInsets();
  const bottom = tab ? 0 : insets.bottom;
  const column = [padded && styles.padded, useDesktop() && styles.wide];

  return (
    <View
      style={[
        styles.fill,
        {
          backgroundColor: theme.background,
          paddingTop: header ? 0 : insets.top,
          paddingBottom: scroll ? 0 : bottom,
        },
      ]}
    >
      {scroll ? (
        <ScrollView
          keyboardShouldPersistTaps="handled"
          style={styles.fill}
          contentContainerStyle={[
            styles.grow,
            ...column,
            { paddingBottom: (padded ? Spacing.four : 0) + bottom },
          ]}
        >
          {children}
        </ScrollView>
      ) : (
        <View style={[styles.fill, ...column]}>{children}</View>
      )}
      <KeyboardSpacer navigationBar={scroll ? bottom : 0} />
      {scroll && !tab && <NavigationBarScrim />}
    </View>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  grow: { flexGrow: 1 },
  padded: { gap: Spacing.three, padding: Spacing.four },
  // Lines and buttons across a whole computer screen are hard to read and to reach.
  wide: { alignSelf: "center", maxWidth: 640, width: "100%" },
});
