/*
 * Draws the full-screen sheet for an incoming call, with the caller, a status line and the buttons
 * to decline or accept. The call and whether it was answered come from the shared sheet state,
 * while names and the chat are read from the database. Accepting first marks the call as answered,
 * then joins it; the sheet stays up with its buttons hidden for as long as the state still holds a
 * call.
 */
import { LinearGradient } from "expo-linear-gradient";
import { useEffect } from "react";
import { Keyboard, StyleSheet, Text, useWindowDimensions, View } from "react-native";
import Animated, { FadeIn, FadeInDown, FadeOut } from "react-native-reanimated";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { declineCall, joinCall } from "../../calls/callActions";
import { callPages } from "../../calls/callPages";
import { useCallStore } from "../../calls/callStore";
import { useSheetCall } from "../../calls/incomingRing";
import { getConversation } from "../../db/conversationQueries";
import { useDbQuery } from "../../db/liveQuery";
import { getUser } from "../../db/peopleQueries";
import { t } from "../../foundation/i18n";
import type { CallState } from "../../model/callState";
import { InertView } from "../../platform/InertView";
import { Avatar } from "../../ui/Avatar";
import type { Color } from "../../ui/colors";
import { inkOn } from "../../ui/contrast";
import { Icon, type IconName } from "../../ui/Icon";
import { Layer } from "../../ui/layers";
import { PressableScale } from "../../ui/PressableScale";
import { TapPause } from "../../ui/TapPause";
import { ThemedText } from "../../ui/Text";
import { Fonts, Shadow, Spacing, useTheme } from "../../ui/theme";
import { PulseRing } from "../PulseRing";
import { loadInCall } from "../stage/loadInCall";

/** Somebody calls. Drawn in the app and in each window above it. */
export function IncomingCallSheet() {
  const { call, answered, answer } = useSheetCall();
  // The key gives each call a fresh sheet, so the entry animation and the effect that loads the
  // call page run again when one call follows another directly.
  return call && <Sheet key={call.callId} {...{ call, answered }} onAccept={answer} />;
}

interface SheetProps {
  call: CallState;
  /** Its page is on the way. */
  answered: boolean;
  /**
   * Runs before the join starts and must not wait for it.
   */
  onAccept: () => void;
}

/** Below this height, as on a phone that lies, the buttons stand beside the caller. */
const SHORT_WINDOW = 560;

function Sheet({ call, answered, onAccept }: SheetProps) {
  const theme = useTheme();
  const { top, bottom } = useSafeAreaInsets();
  // A window 390 high is short, one of exactly 560 is not. Turning the phone switches the layout
  // while the sheet is open.
  const isShort = useWindowDimensions().height < SHORT_WINDOW;
  const { conversationId, startedBy, kind } = call;
  const caller = useDbQuery((db) => getUser(db, startedBy), [startedBy], ["users"]);
  const chat = useDbQuery((db) => getConversation(db, conversationId), [conversationId], ["conversations"]);
  // Runs once for each call, because the sheet is keyed by its id. Loading ahead is only a head
  // start, so a failure is swallowed here.
  useEffect(() => {
    // So that the call stands there as soon as somebody accepts.
    Promise.all([callPages.load(), loadInCall()]).catch(() => {}); // asked for again when they are needed
    // The screens below first note where one was writing.
    const timer = setTimeout(() => Keyboard.dismiss());
    // A sheet that goes away at once must not close the keyboard of the screen below it.
    return () => clearTimeout(timer);
  }, []);

  // Stands in until the query has a row for the caller, and for good if there is none.
  const name = caller?.displayName ?? t("Someone");
  const kindLine = kind === "video" ? t("Incoming video call") : t("Incoming voice call");
  const isAnswering = useCallStore((store) => store.answering === call.callId);
  // Either sign is enough: the shared sheet state says that the call was answered, or the call
  // store is busy answering this very call. The label of the layer keeps the kind of call, so its
  // accessible name does not change on accepting.
  const line = answered || isAnswering ? t("Connecting…") : kindLine;
  const size = isShort ? 88 : 132;
  // Added to the safe area insets rather than replacing them, so the content keeps clear of a
  // notch or home bar in both layouts.
  const edge = isShort ? Spacing.four : Spacing.six;
  // The order matters for what is seen: the buttons go and the line changes at once, while joining
  // goes on in the background.
  const accept = () => {
    onAccept();
    void joinCall(call);
  };
  return (
    <Layer
      name="call"
      label={`${name}, ${kindLine}`}
      entering={FadeIn.duration(220)}
      exiting={FadeOut.duration(180)}
      style={[
        styles.sheet,
        isShort && styles.lying,
        { paddingBottom: bottom + edge, paddingTop: top + edge },
      ]}
    >
      <LinearGradient
        colors={[theme.gradientStart, theme.background, theme.background]}
        locations={[0, 0.6, 1]}
        style={StyleSheet.absoluteFill}
      />
      <Animated.View
        entering={FadeInDown.delay(80).springify().damping(16)}
        style={[styles.caller, isShort && styles.half]}
      >
        <PulseRing active={!answered} color={theme.onAccent} size={size}>
          <Avatar id={startedBy} name={name} avatarBlobId={caller?.avatarBlobId} size={size} />
        </PulseRing>
        <ThemedText type="title" accessibilityRole="header" numberOfLines={2} style={styles.name}>
          {name}
        </ThemedText>
        <ThemedText accessibilityLiveRegion="polite" numberOfLines={2} style={styles.line}>
          {chat?.kind === "group" ? `${chat.name || t("Group")} · ${line}` : line}
        </ThemedText>
      </Animated.View>
      <InertView isInert={answered} style={[isShort && styles.half, answered && styles.unseen]}>
        <Animated.View entering={FadeInDown.delay(160).springify().damping(16)} style={styles.actions}>
          <Action
            icon="close"
            label={t("Decline")}
            color={theme.danger}
            accessibilityLabel={t("Decline call")}
            onPress={() => declineCall(call)}
          />
          <Action
            icon={kind === "video" ? "videocam" : "call"}
            label={t("Accept")}
            color={theme.success}
            accessibilityLabel={t("Accept call")}
            onPress={accept}
          />
        </Animated.View>
        {/* Whoever was typing goes on before they see that a call is in the way. Nobody must answer with that. */}
        <TapPause comesAlone />
      </InertView>
    </Layer>
  );
}

interface ActionProps {
  icon: IconName;
  label: string;
  color: Color;
  accessibilityLabel: string;
  onPress: () => void;
}

/**
 * The caption is hidden from screen readers because the button already carries a fuller label,
 * such as "Decline call" for "Decline". The ink of the icon is derived from the colour of the
 * disc, so another colour needs no change here.
 */
function Action({ icon, label, color, accessibilityLabel, onPress }: ActionProps) {
  const theme = useTheme();
  return (
    <View style={styles.action}>
      <PressableScale
        accessibilityRole="button"
        accessibilityLabel={accessibilityLabel}
        haptic="medium"
        scaleTo={0.9}
        onPress={onPress}
        style={[styles.disc, { backgroundColor: color, ...Shadow.glow, shadowColor: color }]}
      >
        <Icon name={icon} size={30} color={inkOn(color)} />
      </PressableScale>
      <Text aria-hidden style={[styles.caption, { color: theme.textSecondary }]}>
        {label}
      </Text>
    </View>
  );
}

/**
 * In a short window `lying` sets the sheet in a row and `half` gives the caller and the buttons
 * equal shares of it. `unseen` hides the buttons by opacity and not by removing them, so they keep
 * their space and the caller does not jump when the call is answered. The disc is round because
 * its radius of 36 is half of its 72.
 */
const styles = StyleSheet.create({
  sheet: { justifyContent: "space-between" },
  lying: { alignItems: "center", flexDirection: "row" },
  half: { flex: 1, paddingHorizontal: Spacing.two },
  caller: { alignItems: "center", gap: Spacing.three, paddingHorizontal: Spacing.six },
  name: { marginTop: Spacing.two, textAlign: "center" },
  line: { textAlign: "center" },
  actions: {
    alignSelf: "center",
    flexDirection: "row",
    justifyContent: "space-evenly",
    maxWidth: 480,
    paddingHorizontal: Spacing.four,
    width: "100%",
  },
  unseen: { opacity: 0, pointerEvents: "none" },
  action: { alignItems: "center", gap: Spacing.two },
  disc: { alignItems: "center", borderRadius: 36, height: 72, justifyContent: "center", width: 72 },
  caption: { fontFamily: Fonts.medium, fontSize: 14 },
});
