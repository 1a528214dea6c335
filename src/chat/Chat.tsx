/*
 * Draws one open chat: bars on top, messages over the wallpaper, the composer below, and the
 * sheets last. useChatState supplies everything, and two contexts hand its controls and facts
 * down, so the parts take few or no props. The parts that don't depend on the message rows are
 * memo components, which keeps a change in the timeline from drawing them again. The sheets are
 * left out of the first draw and added in a deferred one.
 */
import { memo, useDeferredValue } from "react";
import { StyleSheet, View } from "react-native";
import { useAuthStore } from "../auth/authStore";
import { ChatBackground } from "../chats/ChatBackground";
import { useChatWallpaper } from "../chats/wallpapers";
import { LiveBanner } from "../location/live/LiveBanner";
import { ReportSheet } from "../people/ReportSheet";
import { getEngine } from "../sync/engineInUse";
import { KeyboardSpacer } from "../ui/keyboard";
import { ThemedView } from "../ui/Text";
import { ChatSounds } from "../voice/ChatSounds";
import { EditHistorySheet } from "./actions/EditHistorySheet";
import { MessageActionSheet } from "./actions/MessageActionSheet";
import { MessageInfoSheet } from "./actions/MessageInfoSheet";
import { ReactionPicker } from "./actions/ReactionPicker";
import { VotesSheet } from "./actions/VotesSheet";
import { ChatControlsContext, ChatFactsContext, useChatControls, usePanel } from "./chatControls";
import { BottomArea } from "./composer/BottomArea";
import { CallBanner } from "./header/CallBanner";
import { ChatHeader } from "./header/ChatHeader";
import { CommunityBar } from "./header/CommunityBar";
import { PinnedBar } from "./header/PinnedBar";
import { PlanBanner } from "./header/PlanBanner";
import { ScheduledBar } from "./later/ScheduledBar";
import { ChatMessages } from "./messages/ChatMessages";
import { EmptyChat } from "./messages/EmptyChat";
import { JumpToNewest } from "./messages/JumpToNewest";
import { LoadingOlder } from "./messages/LoadingOlder";
import { ReadMarks } from "./messages/ReadMarks";
import { SendingSheets } from "./SendingSheets";
import { EncryptionBanner } from "./security/EncryptionBanner";
import { useBirthdayConfetti } from "./useBirthdayConfetti";
import { useChatState } from "./useChatState";

interface ChatProps {
  /**
   * ChatScreen uses this as the key too, so another id mounts a new Chat instead of changing this
   * one. Only messageId is expected to change during its life.
   */
  id: string;
  /** Where to open, and where to go when it changes. */
  messageId?: string;
}

export function Chat({ id, messageId }: ChatProps) {
  // Empty while nobody is signed in, so that the hooks below get a string in any case.
  const meId = useAuthStore(({ me }) => me?.id ?? "");
  const chat = useChatState(id, meId, messageId);
  const { controls, facts, pins, timeline } = chat;
  useBirthdayConfetti(id, facts.otherUser?.birthday);
  const wallpaper = useChatWallpaper(id);
  // The sheets are closed at first, and so can wait until the chat has been drawn.
  const isDrawn = useDeferredValue(true, false);

  // Without this right the pinned bar still shows and still jumps to messages, but gets no onUnpin
  // at all.
  const mayUnpin = !facts.isReadOnly && facts.rights.pinMessages;
  // The middle has three cases. Without rows, EmptyChat stands there and is told whether loading
  // goes on; with rows, the list is drawn; with rows while loading, LoadingOlder joins the list.
  return (
    <ChatControlsContext value={controls}>
      <ChatFactsContext value={facts}>
        <ThemedView style={styles.fill}>
          <Head />
          {pins.length > 0 && (
            <PinnedBar
              items={pins}
              onJump={controls.jumpToMessage}
              onUnpin={mayUnpin ? (pinnedId) => getEngine().setPinned(pinnedId, false) : undefined}
            />
          )}
          <View style={styles.fill}>
            <ChatBackground wallpaper={wallpaper} />
            <View style={styles.fill}>
              {timeline.rows.length > 0 ? (
                <ChatSounds>
                  <ChatMessages chat={chat} />
                </ChatSounds>
              ) : (
                <EmptyChat isLoading={timeline.isLoading} />
              )}
              {timeline.isLoading && timeline.rows.length > 0 && <LoadingOlder />}
              <JumpToNewest />
            </View>
            <Later />
          </View>
          <Foot />
          {isDrawn && <Sheets />}
        </ThemedView>
      </ChatFactsContext>
    </ChatControlsContext>
  );
}

// New messages draw the list again, but none of these.

const Head = memo(function Head() {
  // Read from the context instead of props: a memo component without props is drawn again only
  // when a context or a hook of its own changes.
  const { id, meId } = useChatControls();
  return (
    <>
      <ReadMarks />
      <ChatHeader />
      <CallBanner />
      <LiveBanner conversationId={id} meId={meId} />
      <CommunityBar />
      <PlanBanner />
      <EncryptionBanner />
    </>
  );
});

/**
 * Wrapped here, at module level, because memo called inside Chat would make a new component type
 * at each draw and mount the bar anew.
 */
const Later = memo(ScheduledBar);

const Foot = memo(function Foot() {
  return (
    <>
      <BottomArea />
      <KeyboardSpacer />
    </>
  );
});

const Sheets = memo(function Sheets() {
  const { panels } = useChatControls();
  // Selects the one field this component draws from. The sheets beside it are given no props and
  // look up their own state.
  const reportTarget = usePanel((state) => state.reportTarget);
  return (
    <>
      <MessageActionSheet />
      <ReactionPicker />
      <EditHistorySheet />
      <MessageInfoSheet />
      <VotesSheet />
      <SendingSheets />
      <ReportSheet target={reportTarget} onClose={() => panels.setState({ reportTarget: null })} />
    </>
  );
});

/**
 * Shared by the screen and both layers of the message area, so each fills the space its parent
 * leaves.
 */
const styles = StyleSheet.create({ fill: { flex: 1 } });
