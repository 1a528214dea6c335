/*
 * Draws the foot of a call: the control bar, and above it either the open panel or the pills that
 * remind of a raised hand and a shared screen. Whether the panel is open belongs to the parent,
 * which gets each change through a callback. Microphone, camera and screen come from the room, the
 * raised hand from the signals shared by the stage. The panel's contents are put together in a
 * component of their own, which works out who can be rung, and ringing goes through the engine in
 * groups.
 */
import type { Room } from "livekit-client";
import { type ReactNode, use } from "react";
import { StyleSheet, View } from "react-native";
import { useStore } from "zustand";
import { linkCallUrl } from "../../calls/linkCalls";
import { useCallDataSaver } from "../../calls/session/dataSaver";
import { errorMessage } from "../../foundation/errorMessage";
import { t } from "../../foundation/i18n";
import type { CallState } from "../../model/callState";
import { LIMITS } from "../../model/limits";
import { callOutputs } from "../../platform/callOutputs";
import { canShareScreen } from "../../platform/canShareScreen";
import { getEngine } from "../../sync/engineInUse";
import { shareText } from "../../ui/shareText";
import { Spacing } from "../../ui/theme";
import { toast } from "../../ui/toast";
import { useBack } from "../../ui/useBack";
import { AudioRouteButton } from "../audio/AudioRouteButton";
import { Control, ControlBar } from "../frame/ControlBar";
import { SidewaysContext } from "../frame/sideways";
import { type CallLayout, rowsOf } from "../stage/layoutRules";
import { useStage } from "../stage/StageContext";
import { CallPanel } from "./CallPanel";
import { CallPills } from "./CallPills";
import { notInCall } from "./notInCall";
import {
  flipCamera,
  toggleCamera,
  toggleMicrophone,
  toggleScreen,
  useCanFlip,
  useOwnMedia,
} from "./ownMedia";
import { useBackgroundBlur } from "./useBackgroundBlur";

interface CallControlsProps {
  room: Room;
  /**
   * While this is null, the panel offers neither a link to share nor people to ring.
   */
  call: CallState | null;
  isVideo: boolean;
  /** Of a group's chat, who may be rung. */
  memberIds: readonly string[];
  nameOf: (userId: string) => string;
  /** Null while there is nothing to choose. */
  layout: CallLayout | null;
  isPanelOpen: boolean;
  onPanelChange: (isOpen: boolean) => void;
  /**
   * Handed to the audio route button, which is drawn only where the platform has call outputs.
   */
  onSheetChange: (isOpen: boolean) => void;
  onHangUp: () => void;
  /** Above everything else. */
  children: ReactNode;
}

/** The bar at the foot of a call, and what opens above it. */
export function CallControls({
  room,
  isVideo,
  isPanelOpen,
  onPanelChange,
  children,
  ...rest
}: CallControlsProps) {
  const isSideways = use(SidewaysContext);
  const blur = useBackgroundBlur(room);
  const { meId, signals } = useStage();
  // The selector gives a boolean, so somebody else's hand going up doesn't by itself redraw the
  // bar.
  const handUp = useStore(signals.store, ({ hands }) => hands.has(meId));
  const { microphone, camera, screen } = useOwnMedia(room, isVideo);
  const canFlip = useCanFlip();
  useBack(() => onPanelChange(false), isPanelOpen);
  // Serves both the panel and the pill. Closing the panel first makes room for the pill, which is
  // drawn only while the panel is closed; from the pill, the panel is closed already.
  const toggleShare = () => {
    onPanelChange(false);
    void toggleScreen(room);
  };
  // Closes the panel as sharing does, so that a raised hand shows up as a pill. The pill itself
  // lowers the hand through the signals directly, having no panel to close.
  const toggleHand = () => {
    onPanelChange(false);
    signals.toggleHand();
  };
  // Sideways, the stack becomes a row, so the panel stands beside the bar at a fixed width instead
  // of above it. Blur is passed on only while the camera is on; without it the panel leaves the
  // switch out.
  return (
    <View style={[styles.stack, isSideways && styles.sideways]}>
      {children}
      {isPanelOpen ? (
        <View style={isSideways ? styles.sidePanel : styles.panel}>
          <OpenPanel
            {...rest}
            handUp={handUp}
            onToggleHand={toggleHand}
            sharing={screen.isOn}
            onToggleShare={toggleShare}
            blur={camera.isOn ? blur : undefined}
          />
        </View>
      ) : (
        <CallPills
          handUp={handUp}
          onLowerHand={signals.toggleHand}
          sharing={screen.isOn}
          onStopSharing={toggleShare}
        />
      )}
      <ControlBar>
        <Control
          icon={microphone.isOn ? "mic" : "mic-off"}
          label={t(microphone.isOn ? "Mute" : "Unmute")}
          active={!microphone.isOn}
          disabled={microphone.isStarting}
          exposes={!microphone.isOn}
          onPress={() => toggleMicrophone(room)}
        />
        <Control
          icon={camera.isOn ? "videocam" : "videocam-off"}
          label={t("Camera")}
          active={camera.isOn}
          pressed={camera.isOn}
          disabled={camera.isStarting}
          exposes={!camera.isOn}
          onPress={() => toggleCamera(room)}
        />
        {camera.isOn && canFlip && (
          <Control
            icon="camera-reverse"
            label={t("Flip")}
            disabled={camera.isStarting}
            onPress={() => flipCamera(room)}
          />
        )}
        {callOutputs && (
          <AudioRouteButton outputs={callOutputs} {...{ room, isVideo }} onOpenChange={rest.onSheetChange} />
        )}
        <Control
          icon={isPanelOpen ? "close" : "ellipsis-horizontal"}
          label={t("More")}
          active={isPanelOpen}
          onPress={() => onPanelChange(!isPanelOpen)}
        />
        <Control icon="call" label={t("End")} danger onPress={rest.onHangUp} />
      </ControlBar>
    </View>
  );
}

/**
 * The part of the bar's properties that the panel's contents depend on, together with the states
 * and actions that the bar has already worked out for its pills.
 */
type OpenPanelProps = Pick<CallControlsProps, "call" | "memberIds" | "nameOf" | "layout"> & {
  handUp: boolean;
  onToggleHand: () => void;
  sharing: boolean;
  onToggleShare: () => void;
  blur: ReturnType<typeof useBackgroundBlur>;
};

/**
 * Mounted only while the panel is open, so the list of absent people and the data saver's state
 * are worked out only then. Null and empty values become undefined here, which is how the panel
 * learns what not to offer.
 */
function OpenPanel({ call, memberIds, nameOf, layout, ...own }: OpenPanelProps) {
  const { meId, view, signals } = useStage();
  const dataSaver = useCallDataSaver();
  const link = call && linkCallUrl(call.conversationId);
  // Stays empty until one is a participant oneself, so nobody can be rung from outside the call.
  // An empty list also removes the whole ring section below.
  const absent = call?.participants.includes(meId) ? notInCall(call, memberIds, meId) : [];
  return (
    <CallPanel
      {...own}
      onReact={signals.react}
      canShare={canShareScreen}
      onShareLink={link ? () => void shareText(link) : undefined}
      ring={
        call && absent.length > 0
          ? {
              people: absent.map((person) => ({ ...person, name: nameOf(person.id) })),
              onRing: (userIds) => ring(call.conversationId, userIds),
            }
          : undefined
      }
      layout={layout ?? undefined}
      onLayoutChange={view.chooseLayout}
      dataSaver={dataSaver}
    />
  );
}

/** The service takes as many at a time as fit into a call. */
async function ring(conversationId: string, userIds: string[]) {
  // Groups go out one after another. If one fails, those before it have been rung and those after
  // it are not tried. The error ends in a toast here, because the panel calls this without waiting
  // for a result.
  try {
    for (const some of rowsOf(userIds, LIMITS.MAX_CALL_PARTICIPANTS)) {
      await getEngine().ringAgain(conversationId, some);
    }
  } catch (error) {
    toast(errorMessage(error), "error");
  }
}

/**
 * "box-none" lets touches between the children through to what lies behind the stack.
 */
const styles = StyleSheet.create({
  stack: { gap: Spacing.three, pointerEvents: "box-none" },
  sideways: { alignItems: "center", flexDirection: "row", justifyContent: "flex-end" },
  panel: { alignSelf: "center", maxWidth: 480, width: "100%" },
  sidePanel: { width: 320 },
});
