/*
 * Draws the sheet of extra call actions: reactions, hand and screen sharing, the call link,
 * ringing, the choice of layout and the switches. It keeps no state of its own; values come in as
 * properties and presses go out through callbacks. Sections whose property is absent are left out,
 * so the caller decides what is offered. Its height is limited to a share of the window, and the
 * contents scroll within that.
 */
import { use } from "react";
import { ScrollView, StyleSheet, Text, useWindowDimensions, View } from "react-native";
import Animated, { FadeInDown, FadeOut } from "react-native-reanimated";
import { t } from "../../foundation/i18n";
import { FittingText } from "../../platform/FittingText";
import { InertView } from "../../platform/InertView";
import { Toggle } from "../../ui/controls/Toggle";
import { Icon, type IconName } from "../../ui/Icon";
import { Glass } from "../../ui/layout";
import { PressableScale } from "../../ui/PressableScale";
import { Fonts, Radius, Spacing } from "../../ui/theme";
import { CALL_SCHEME, useCallTheme } from "../callScheme";
import { SidewaysContext } from "../frame/sideways";
import type { CallLayout } from "../stage/layoutRules";
import { type AbsentPerson, RingList } from "./RingList";

/**
 * Both switches at the foot of the panel come in this shape, so each can be spread straight into
 * its row.
 */
interface SwitchState {
  on: boolean;
  toggle: () => void;
}

/** What is absent isn't offered. */
interface CallPanelProps {
  onReact: (emoji: string) => void;
  handUp: boolean;
  onToggleHand: () => void;
  /**
   * When false, the hand button has its row to itself and fills it.
   */
  canShare: boolean;
  sharing: boolean;
  onToggleShare: () => void;
  onShareLink?: () => void;
  /**
   * Absent when there is nobody to ring. The callback takes a list of ids even for a single
   * person.
   */
  ring?: { people: readonly AbsentPerson[]; onRing: (userIds: string[]) => void };
  /**
   * Absent while there is nothing to choose between; the two layout options then disappear
   * together.
   */
  layout?: CallLayout;
  onLayoutChange: (layout: CallLayout) => void;
  dataSaver: SwitchState;
  /**
   * Unlike the data saver, this may be missing, as it is while the camera is off.
   */
  blur?: SwitchState;
}

/**
 * Each emoji is also the key of its button, so none may appear twice. Six buttons of 46 take 276
 * of the width; a seventh would make 322, more than the 320 the panel gets when it stands beside
 * the bar.
 */
const CALL_REACTIONS = ["👍", "❤️", "😂", "👏", "🎉", "😮"];
/**
 * Ink for text and icons on the white ground of a chosen button, where white ink would vanish.
 */
const DARK = "#0F1426";

/** How much of the window it takes at most, below the people or beside them. Then it scrolls. */
const MOST_BELOW = 0.4;
/**
 * Far more than below, since beside the people the panel takes width from them rather than height.
 */
const MOST_BESIDE = 0.92;

/** What doesn't fit into the bar of controls. */
export function CallPanel({ layout, onLayoutChange, dataSaver, blur, ring, ...actions }: CallPanelProps) {
  const { onReact, handUp, onToggleHand, canShare, sharing, onToggleShare, onShareLink } = actions;
  const { height } = useWindowDimensions();
  // In a window 800 high the panel grows to at most 320; turned sideways with a height of 400, it
  // may reach 368. The hook follows the window, so the limit changes when the phone is turned.
  const maxHeight = height * (use(SidewaysContext) ? MOST_BESIDE : MOST_BELOW);
  return (
    <Animated.View entering={FadeInDown.duration(180)} exiting={FadeOut.duration(120)} style={styles.place}>
      <Glass scheme={CALL_SCHEME} style={[styles.panel, { maxHeight }]}>
        <ScrollView contentContainerStyle={styles.content}>
          <View style={styles.reactions}>
            {CALL_REACTIONS.map((emoji) => (
              <PressableScale
                key={emoji}
                accessibilityRole="button"
                accessibilityLabel={t("React with {emoji}", { emoji })}
                haptic="selection"
                onPress={() => onReact(emoji)}
                scaleTo={0.8}
                style={styles.reaction}
              >
                <Text allowFontScaling={false} style={styles.emoji}>
                  {emoji}
                </Text>
              </PressableScale>
            ))}
          </View>
          <View style={styles.actions}>
            <PanelAction
              icon="hand-left"
              label={t(handUp ? "Lower hand" : "Raise hand")}
              active={handUp}
              onPress={onToggleHand}
            />
            {canShare && (
              <PanelAction
                icon="phone-portrait-outline"
                label={t(sharing ? "Stop sharing" : "Share screen")}
                active={sharing}
                onPress={onToggleShare}
              />
            )}
          </View>
          {onShareLink && (
            <View style={styles.actions}>
              <PanelAction icon="share-outline" label={t("Share call link")} onPress={onShareLink} />
            </View>
          )}
          {ring && <RingList {...ring} />}
          {layout && (
            <View accessibilityRole="radiogroup" style={styles.layouts}>
              <LayoutOption
                icon="person"
                label={t("Speaker view")}
                selected={layout === "speaker"}
                onPress={() => onLayoutChange("speaker")}
              />
              <LayoutOption
                icon="grid"
                label={t("Grid view")}
                selected={layout === "grid"}
                onPress={() => onLayoutChange("grid")}
              />
            </View>
          )}
          <PanelSwitch icon="cellular-outline" label={t("Data saver")} {...dataSaver} />
          {blur && <PanelSwitch icon="aperture-outline" label={t("Blur background")} {...blur} />}
        </ScrollView>
      </Glass>
    </Animated.View>
  );
}

/**
 * Shared by the action buttons and, apart from the active state, by the layout options.
 */
interface PanelActionProps {
  icon: IconName;
  label: string;
  active?: boolean;
  onPress: () => void;
}

/**
 * A button that can be in force, such as a raised hand. Actions without a lasting state, like
 * sharing the link, leave the active flag out and stay in the plain look.
 */
function PanelAction({ icon, label, active = false, onPress }: PanelActionProps) {
  // Ink and ground have to switch together: active means dark on white, otherwise white on a faint
  // ground.
  const ink = active ? DARK : "#FFFFFF";
  return (
    <PressableScale
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityState={{ selected: active }}
      haptic="selection"
      onPress={onPress}
      scaleTo={0.95}
      style={[styles.action, active && styles.chosen]}
    >
      <Icon name={icon} size={18} color={ink} />
      <FittingText minimumFontScale={0.7} style={[styles.actionLabel, { color: ink }]}>
        {label}
      </FittingText>
    </PressableScale>
  );
}

/**
 * One of a pair in a radio group, so it reports being checked rather than selected. The required
 * flag makes each caller say which one is in force. The option is 36 high, and 4 of extra touch
 * area above and below bring it to 44, the height of the action buttons.
 */
function LayoutOption({
  icon,
  label,
  selected,
  onPress,
}: Omit<PanelActionProps, "active"> & { selected: boolean }) {
  const ink = selected ? DARK : "#FFFFFF";
  return (
    <PressableScale
      accessibilityRole="radio"
      accessibilityLabel={label}
      accessibilityState={{ checked: selected }}
      aria-checked={selected}
      haptic="selection"
      hitSlop={{ top: 4, bottom: 4 }}
      onPress={onPress}
      scaleTo={0.96}
      style={[styles.option, selected && styles.chosen]}
    >
      <Icon name={icon} size={16} color={ink} />
      <FittingText minimumFontScale={0.7} style={[styles.actionLabel, { color: ink }]}>
        {label}
      </FittingText>
    </PressableScale>
  );
}

/**
 * The whole row is the switch and the toggle inside only shows its state. The toggle gets no
 * touches and no change handler: a press on it lands on the row, and the value moves once the
 * owner passes a new one down.
 */
function PanelSwitch({ icon, label, on, toggle }: SwitchState & { icon: IconName; label: string }) {
  const theme = useCallTheme();
  return (
    <PressableScale
      accessibilityRole="switch"
      accessibilityLabel={label}
      accessibilityState={{ checked: on }}
      aria-checked={on}
      haptic="selection"
      onPress={toggle}
      scaleTo={0.98}
      style={styles.switchRow}
    >
      <Icon name={icon} size={18} color="#FFFFFF" />
      <Text style={styles.switchLabel}>{label}</Text>
      <InertView isInert style={styles.untouchable}>
        <Toggle value={on} trackColor={{ true: theme.accent, false: theme.surfaceRaised }} />
      </InertView>
    </PressableScale>
  );
}

/**
 * Hidden overflow keeps scrolled contents inside the panel's rounded corners. Actions share their
 * row equally through flex, so one alone takes the full width and two take half each.
 */
const styles = StyleSheet.create({
  place: { width: "100%" },
  panel: {
    borderColor: "rgba(255,255,255,0.18)",
    borderRadius: Radius.xl,
    borderWidth: StyleSheet.hairlineWidth,
    overflow: "hidden",
  },
  content: { gap: Spacing.three, padding: Spacing.three },
  reactions: { flexDirection: "row", justifyContent: "space-between" },
  reaction: {
    alignItems: "center",
    backgroundColor: "rgba(255,255,255,0.1)",
    borderRadius: 23,
    height: 46,
    justifyContent: "center",
    width: 46,
  },
  emoji: { fontFamily: Fonts.emoji, fontSize: 26, lineHeight: 32 },
  actions: { flexDirection: "row", gap: Spacing.two },
  action: {
    alignItems: "center",
    backgroundColor: "rgba(255,255,255,0.1)",
    borderRadius: Radius.pill,
    flex: 1,
    flexDirection: "row",
    gap: Spacing.two,
    height: 44,
    justifyContent: "center",
    paddingHorizontal: Spacing.two,
  },
  chosen: { backgroundColor: "#FFFFFF" },
  actionLabel: { flexShrink: 1, fontFamily: Fonts.semibold, fontSize: 14 },
  layouts: {
    backgroundColor: "rgba(255,255,255,0.1)",
    borderRadius: Radius.pill,
    flexDirection: "row",
    padding: Spacing.one,
  },
  option: {
    alignItems: "center",
    borderRadius: Radius.pill,
    flex: 1,
    flexDirection: "row",
    gap: 6,
    height: 36,
    justifyContent: "center",
    paddingHorizontal: Spacing.two,
  },
  switchRow: { alignItems: "center", flexDirection: "row", gap: Spacing.three, minHeight: 44 },
  switchLabel: { color: "#FFFFFF", flex: 1, fontFamily: Fonts.medium, fontSize: 15 },
  untouchable: { pointerEvents: "none" },
});
