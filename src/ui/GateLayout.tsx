/*
 * Lays out a full page with a mark, a title and free content in a scrolling column, and with
 * buttons that either stay below it or scroll along, depending on the height of the window. The
 * small parts for the content stand here too: points, tips and errors. The page hands its content
 * a function through a context, and an error calls it once it has been laid out, so that the page
 * scrolls to where the error can be read.
 */
import { type ComponentRef, createContext, type ReactNode, useContext, useRef } from "react";
import { ScrollView, StyleSheet, useWindowDimensions, View } from "react-native";
import Animated, { FadeInDown } from "react-native-reanimated";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { GateMark } from "./GateMark";
import { Icon, type IconName } from "./Icon";
import { KeyboardSpacer } from "./keyboard";
import { ThemedText } from "./Text";
import { Fonts, Radius, Spacing, useTheme } from "./theme";

interface GateLayoutProps {
  icon: IconName;
  title: string;
  subtitle?: string;
  children?: ReactNode;
  /** Buttons that stay in sight while the rest scrolls, where the window has the room for that. */
  footer?: ReactNode;
}

/** Lower than this, the buttons would leave hardly a line of the rest. */
const SHORT_WINDOW = 600;

/**
 * Does nothing by default, so a GateError also works outside a GateLayout.
 */
const ShowEnd = createContext(() => {});

/** A whole page that stands between the person and the app until something is done. */
export function GateLayout({ icon, title, subtitle, children, footer }: GateLayoutProps) {
  const insets = useSafeAreaInsets();
  // Follows the window as it is resized or turned. Crossing the limit moves the footer to another
  // parent, so React mounts it anew: state held inside the footer would be lost, and belongs above
  // this component.
  const isShort = useWindowDimensions().height < SHORT_WINDOW;
  // The space under whatever comes last on the page. With a footer in a tall window, the footer
  // takes it and the scrolling content ends with a plain Spacing.three; in the other cases the
  // content takes it. An inset of 34 thus stays 34 without a footer, and grows by Spacing.three
  // with one.
  const bottom = insets.bottom + (footer ? Spacing.three : 0);
  const scroll = useRef<ComponentRef<typeof ScrollView>>(null);
  // In a short window the footer is the end of the scrolling content, so going there could push
  // the error out of sight; the page then stays where it is. The function is made anew with each
  // render, so those who read the context get the current isShort.
  const showEnd = () => {
    if (!isShort) scroll.current?.scrollToEnd();
  };
  return (
    <View style={styles.page}>
      <ScrollView
        ref={scroll}
        keyboardShouldPersistTaps="handled"
        showsVerticalScrollIndicator={false}
        style={styles.page}
        contentContainerStyle={[
          styles.column,
          styles.content,
          {
            paddingTop: insets.top + Spacing.five,
            paddingBottom: footer && !isShort ? Spacing.three : bottom,
          },
        ]}
      >
        <Animated.View entering={FadeInDown.duration(280)} style={styles.head}>
          <GateMark icon={icon} />
          <ThemedText type="title" accessibilityRole="header" style={styles.centered}>
            {title}
          </ThemedText>
          {subtitle ? (
            <ThemedText secondary style={[styles.subtitle, styles.centered]}>
              {subtitle}
            </ThemedText>
          ) : null}
        </Animated.View>
        <ShowEnd value={showEnd}>{children}</ShowEnd>
        {isShort && footer ? <View style={styles.footer}>{footer}</View> : null}
      </ScrollView>
      {!isShort && footer ? (
        <View style={[styles.column, styles.footer, { paddingBottom: bottom }]}>{footer}</View>
      ) : null}
      <KeyboardSpacer />
    </View>
  );
}

interface GatePointProps {
  icon: IconName;
  title: string;
  text: string;
}

/** One thing that the person should know before going on. */
export function GatePoint({ icon, title, text }: GatePointProps) {
  // The tile keeps its fixed 40 by 40, while the words take the rest of the row and wrap there.
  // Without their flex, a long text would run past the edge.
  const theme = useTheme();
  return (
    <View style={styles.point}>
      <View style={[styles.tile, { backgroundColor: theme.accentSoft }]}>
        <Icon name={icon} size={20} color={theme.accent} />
      </View>
      <View style={styles.words}>
        <ThemedText type="bodyStrong">{title}</ThemedText>
        <ThemedText secondary style={styles.pointText}>
          {text}
        </ThemedText>
      </View>
    </View>
  );
}

/**
 * A side remark on a quiet surface, with a smaller icon and secondary colours, so that it weighs
 * less than a GatePoint.
 */
export function GateTip({ icon, text }: { icon: IconName; text: string }) {
  const theme = useTheme();
  return (
    <View style={[styles.tip, { backgroundColor: theme.surface }]}>
      <Icon name={icon} size={18} color={theme.textSecondary} />
      <ThemedText type="small" secondary style={styles.words}>
        {text}
      </ThemedText>
    </View>
  );
}

/** Screen readers tell each new text, without interrupting. */
export function GateError({ text }: { text: string }) {
  // onLayout runs when the error appears and again when its layout changes, such as when a longer
  // text takes another line. Only then is its height part of the content, so scrolling any earlier
  // would stop short of it.
  const theme = useTheme();
  const showEnd = useContext(ShowEnd); // it stands near there, and the buttons at the foot may lie over it
  return (
    <View accessibilityLiveRegion="polite" onLayout={showEnd} style={styles.error}>
      <Icon name="alert-circle" size={18} color={theme.danger} />
      <ThemedText style={[styles.errorText, styles.words, { color: theme.danger }]}>{text}</ThemedText>
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1 },
  // On a computer lines and buttons across the whole window are hard to read and to reach.
  column: {
    alignSelf: "center",
    maxWidth: 480 + 2 * Spacing.four,
    paddingHorizontal: Spacing.four,
    width: "100%",
  },
  content: { gap: Spacing.three },
  head: { alignItems: "center", gap: Spacing.two },
  centered: { textAlign: "center" },
  subtitle: { fontSize: 15 },
  footer: { gap: Spacing.two + Spacing.one, paddingTop: Spacing.two },
  words: { flex: 1 },
  point: { flexDirection: "row", gap: Spacing.three },
  tile: { alignItems: "center", borderRadius: Radius.md, height: 40, justifyContent: "center", width: 40 },
  pointText: { fontSize: 14, lineHeight: 20 },
  tip: {
    alignItems: "center",
    borderRadius: Radius.md,
    flexDirection: "row",
    gap: Spacing.two,
    padding: Spacing.three,
  },
  error: { alignItems: "center", flexDirection: "row", gap: Spacing.two },
  errorText: { fontFamily: Fonts.medium, fontSize: 14, lineHeight: 20 },
});
