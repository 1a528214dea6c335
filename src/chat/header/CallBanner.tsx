/*
 * Shows a bar in the chat while a call there has participants, with a text about it and a button
 * that joins or returns. The call store supplies the call and whether it is the joined one; the
 * chat's controls supply the ids that both are compared with. Without such a call nothing is
 * drawn.
 */
import { StyleSheet, Text, View } from "react-native";
import Animated, { FadeInUp, FadeOutUp } from "react-native-reanimated";
import { joinCall } from "../../calls/callActions";
import { selectOngoing, useCallStore } from "../../calls/callStore";
import { t } from "../../foundation/i18n";
import type { CallState } from "../../model/callState";
import { inkOn } from "../../ui/contrast";
import { Icon } from "../../ui/Icon";
import { PressableScale } from "../../ui/PressableScale";
import { TapPause } from "../../ui/TapPause";
import { Fonts, Radius, Spacing, useTheme } from "../../ui/theme";
import { useChatControls } from "../chatControls";

/** Leads into the call that rings or goes on in this chat. */
export function CallBanner() {
  const theme = useTheme();
  const { id, meId } = useChatControls();
  const call = useCallStore(selectOngoing(id));
  // Changes the button's label only: a press goes to joinCall either way.
  const isJoined = useCallStore(({ joinedConversationId }) => joinedConversationId === id);
  if (!call?.participants.length) return null; // who was there has just left
  // The bar and its button swap the same two colors: ink on green for the text, green on ink for
  // the label.
  const ink = inkOn(theme.success);
  return (
    <Animated.View entering={FadeInUp.duration(200)} exiting={FadeOutUp.duration(160)}>
      <View style={[styles.bar, { backgroundColor: theme.success }]}>
        <Icon name={call.kind === "video" ? "videocam" : "call"} size={18} color={ink} />
        <Text numberOfLines={1} accessibilityLiveRegion="polite" style={[styles.text, { color: ink }]}>
          {textOf(call, meId)}
        </Text>
        <PressableScale
          accessibilityRole="button"
          haptic="light"
          hitSlop={8}
          onPress={() => void joinCall(call)}
          style={[styles.button, { backgroundColor: ink }]}
        >
          <Text style={[styles.label, { color: theme.success }]}>{isJoined ? t("Return") : t("Join")}</Text>
        </PressableScale>
        <TapPause comesAlone order={call.callId} />
      </View>
    </Animated.View>
  );
}

/**
 * Only someone else's ringing call is incoming. One that this person started reads as in progress
 * even while it rings: a video call with one participant gives "Video call in progress · 1 in
 * call".
 */
function textOf({ state, startedBy, kind, participants }: CallState, meId: string): string {
  const isVideo = kind === "video";
  if (state === "ringing" && startedBy !== meId) {
    return isVideo ? t("Incoming video call") : t("Incoming voice call");
  }
  // Never zero here, since the banner draws nothing without participants.
  const count = participants.length;
  return isVideo
    ? t("Video call in progress · {count} in call", { count })
    : t("Voice call in progress · {count} in call", { count });
}

const styles = StyleSheet.create({
  bar: {
    alignItems: "center",
    flexDirection: "row",
    gap: Spacing.two,
    minHeight: 44,
    paddingHorizontal: Spacing.three,
    paddingVertical: Spacing.one,
  },
  text: { flex: 1, fontFamily: Fonts.semibold, fontSize: 14, lineHeight: 19 },
  button: { borderRadius: Radius.pill, paddingHorizontal: 14, paddingVertical: 6 },
  label: { fontFamily: Fonts.semibold, fontSize: 14, lineHeight: 18 },
});
