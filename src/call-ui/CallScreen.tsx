/*
 * Shows one call as a page, from ringing until it is over. The state comes from the shared call
 * session, but only if that session belongs to the chat in the route. A hero with the picture
 * stands in until the call is live with its room and security known and InCall has loaded; then
 * InCall takes over. Leaving the page and ending the call are separate steps, and hooks at the
 * bottom tie the page to the session's life and to focus.
 */
import { LinearGradient } from "expo-linear-gradient";
import { Stack, useLocalSearchParams } from "expo-router";
import { useIsFocused } from "expo-router/react-navigation";
import { Suspense, useEffect, useRef } from "react";
import { Keyboard, StyleSheet, View } from "react-native";
import Animated, { LayoutAnimationConfig, ZoomIn } from "react-native-reanimated";
import { useShallow } from "zustand/react/shallow";
import { useAuthStore } from "../auth/authStore";
import { callScreenShown, trackCallScreen } from "../calls/callScreens";
import { selectOngoing, useCallStore } from "../calls/callStore";
import { ENDED_LINGER_MS } from "../calls/session/CallSessionHost";
import { dismissCall, endCall, showCallScreen, useCallSession } from "../calls/session/callSession";
import { sessionStatus } from "../calls/session/sessionStatus";
import { useLiveFacts } from "../chats/useLiveFacts";
import { t } from "../foundation/i18n";
import { keepAwake } from "../platform/keepAwake";
import { Avatar } from "../ui/Avatar";
import { LightSystemBars } from "../ui/systemBars";
import { useBack } from "../ui/useBack";
import { useCallTheme } from "./callScheme";
import { useCallPeople } from "./floating/useCallPeople";
import { Chrome } from "./frame/Chrome";
import { Control, ControlBar } from "./frame/ControlBar";
import { StatusLine } from "./frame/StatusLine";
import { PulseRing } from "./PulseRing";
import { CallEncryptionBadge } from "./security/CallEncryptionBadge";
import { InCall, loadInCall } from "./stage/loadInCall";
import { usePopPage } from "./usePopPage";

const HERO_SIZE = 140;
/** In the call itself, at least. */
const CONTROLS_BEFORE_END = 3;

/** One call on the whole screen. Whoever leaves the page stays in the call. */
export function CallScreen() {
  const { id } = useLocalSearchParams<{ id: string }>();
  const theme = useCallTheme();
  const meId = useAuthStore(({ me }) => me?.id ?? "");
  // Security and room are needed by name here; the session's own call stays in seen, as a second
  // source for the call below.
  const { session, security, room, waiting, ...seen } = useSessionOf(id);
  const ongoing = useCallStore(selectOngoing(id));
  const busyEnd = useCallStore((store) => store.busyEnd);
  const facts = useLiveFacts(id, meId);
  // The call store comes first, and the session's copy fills in when the store has no ongoing call
  // for this chat.
  const call = ongoing ?? seen.call;
  const isLive = session?.phase === "live";
  const { title, isGroup, face } = useCallPeople(id, call, meId);

  const leave = usePopPage();
  // For a live call: ends it and then pops the page. InCall gets the same function, so "End" does
  // the same before and after it has loaded.
  const hangUp = () => {
    endCall(id);
    leave();
  };
  // For a page whose call is not live: dismisses what is left of it instead of ending it.
  const close = () => {
    dismissCall(id);
    leave();
  };
  // Going back from a live call merely leaves the page, while otherwise it also dismisses the
  // call.
  useBack(isLive ? leave : close);
  useLeavingBehindSession(session !== null, leave);
  usePresence(id);

  const badge = security && <CallEncryptionBadge {...{ security, meId }} usersById={facts.usersById} />;
  // Kept as one element because it is used twice: as the page without a running InCall, and as the
  // Suspense fallback while InCall loads. The look therefore holds steady in between.
  const hero = (
    <Chrome
      title={title}
      status={<StatusLine text={sessionStatus(session, security, call, meId, busyEnd, waiting)} />}
      badge={badge}
      onMinimize={isLive ? leave : undefined}
      controls={
        <ControlBar expected={isLive ? CONTROLS_BEFORE_END : 0}>
          {isLive ? (
            <Control icon="call" label={t("End")} danger onPress={hangUp} />
          ) : (
            <Control icon="close" label={t("Close")} onPress={close} />
          )}
        </ControlBar>
      }
    >
      <Animated.View entering={ZoomIn.springify().damping(14)} style={styles.hero}>
        <PulseRing active={isLive} color={theme.accent} size={HERO_SIZE}>
          <Avatar {...face} size={HERO_SIZE} />
        </PulseRing>
      </Animated.View>
    </Chrome>
  );
  // The swipe back is off while the call is live; minimizing and the back action still lead away
  // from it.
  return (
    <View style={[styles.page, { backgroundColor: theme.background }]}>
      <Stack.Screen options={{ gestureEnabled: !isLive }} />
      <LightSystemBars />
      <LinearGradient
        colors={[theme.gradientStart, theme.background, theme.background]}
        style={StyleSheet.absoluteFill}
      />
      {isLive && room && security ? (
        <Suspense fallback={hero}>
          {/* Whoever called by mistake is on the way to "End": it takes the other one's place at once. */}
          <LayoutAnimationConfig skipEntering>
            <InCall
              conversationId={id}
              isSealed={security.mode === "e2ee"}
              agreed={session.agreed}
              usersById={facts.usersById}
              memberIds={facts.isGroup ? facts.activeMemberIds : NOBODY}
              onHangUp={hangUp}
              onMinimize={leave}
              {...{ room, call, meId, title, isGroup, badge }}
            />
          </LayoutAnimationConfig>
        </Suspense>
      ) : (
        hero
      )}
    </View>
  );
}

/**
 * A constant outside the component, so that InCall gets the same empty list on each render of a
 * one-to-one call.
 */
const NOBODY: readonly string[] = [];

const NO_SESSION = { session: null, security: null, room: null, call: null, waiting: false };

/** What is known of this chat's call. The session may be another one's. */
function useSessionOf(id: string) {
  // The selector builds a new object on each run. useShallow compares its fields, so the page
  // renders again when one of the five changes and not with every change in the store.
  return useCallSession(
    useShallow(({ session, security, room, call, waiting }) =>
      session?.conversationId === id ? { session, security, room, call, waiting } : NO_SESSION,
    ),
  );
}

/**
 * Closes the page when its session is gone. A session that was there and ends closes it at once;
 * one that has not come yet gets ENDED_LINGER_MS to appear, and its arrival clears the timer. As
 * leave is a dependency, a new function would start that wait over.
 */
function useLeavingBehindSession(hasSession: boolean, leave: () => void) {
  // Remembers across renders that a session was seen, which tells "over" apart from "not yet
  // begun".
  const hadSession = useRef(false);
  useEffect(() => {
    hadSession.current ||= hasSession;
    if (hasSession) return;
    if (hadSession.current) return leave();
    const timer = setTimeout(leave, ENDED_LINGER_MS); // a page can be faster than its session
    return () => clearTimeout(timer);
  }, [hasSession, leave]);
}

/** Lets the rest of the app know that this call has its page. */
function usePresence(id: string) {
  const isFocused = useIsFocused();
  // Lasts as long as the page is mounted, focused or not, unlike showCallScreen below.
  useEffect(() => trackCallScreen(id), [id]);
  useEffect(() => keepAwake(), []);
  useEffect(() => {
    loadInCall().catch(() => {}); // while the room connects; asked for again after that
  }, []);
  // Runs each time the page gains focus. A page that lies below another one is mounted but does
  // not count as shown.
  useEffect(() => {
    if (!isFocused) return;
    Keyboard.dismiss();
    callScreenShown(id);
    // What this returns is the effect's cleanup, so it runs when the focus goes, the id changes or
    // the page unmounts.
    return showCallScreen(id);
  }, [id, isFocused]);
}

const styles = StyleSheet.create({
  page: { flex: 1, overflow: "hidden" },
  hero: { alignItems: "center", flex: 1, justifyContent: "center" },
});
