/*
 * Joins the live room, the state of the call and one's own choices into the page of a running
 * call. People and call become tiles; tiles, speaker and choices become a scene; and the scene
 * decides what is drawn: a backdrop, an inset, and a body that is a hero, a grid or a speaker with
 * a strip. Open panels, waiting people, the connection and the way the phone is used decide
 * whether the controls may hide. The view and the signals reach the tiles through the stage
 * context, not through their props.
 */
import { type Room, RoomEvent } from "livekit-client";
import { type ReactNode, useEffect, useMemo, useRef, useState } from "react";
import { type DimensionValue, Pressable, StyleSheet, useWindowDimensions, View } from "react-native";
import Animated, { FadeIn, LayoutAnimationConfig } from "react-native-reanimated";
import { useStore } from "zustand";
import { useShallow } from "zustand/react/shallow";
import type { AgreedCall } from "../../calls/agreedCall";
import type { User } from "../../db/peopleQueries";
import { t } from "../../foundation/i18n";
import type { CallState } from "../../model/callState";
import { triggerHaptic } from "../../ui/haptics";
import { Durations } from "../../ui/theme";
import { toast } from "../../ui/toast";
import { useScreenReader } from "../../ui/useScreenReader";
import { CallControls } from "../controls/CallControls";
import { useCameraStart } from "../controls/ownMedia";
import { useLinkWaiting } from "../controls/useLinkWaiting";
import { WaitingPills } from "../controls/WaitingPills";
import { Chrome } from "../frame/Chrome";
import type { Bounds } from "../self-view/selfViewGeometry";
import { FloatingReactions } from "../signals/FloatingReactions";
import { useCallSignals } from "../signals/useCallSignals";
import { CallStatus } from "./CallStatus";
import { useKeyboardInUse, useMouseMoves } from "./desktopUse";
import { GridView } from "./GridView";
import { HeroTile } from "./HeroTile";
import { controlsMayHide } from "./layoutRules";
import { ParticipantTile } from "./ParticipantTile";
import { PersonStatus } from "./PersonStatus";
import { Backdrop, Inset, ScreenCaption } from "./Pictures";
import { useRoomPeople } from "./roomPeople";
import { SpeakerView } from "./SpeakerView";
import { StageContext } from "./StageContext";
import { type CallTile, callTiles, sceneOf } from "./scene";
import { THUMB, type TileVariant } from "./TileFrame";
import { useActiveSpeaker } from "./useActiveSpeaker";
import { useCallOrientation } from "./useCallOrientation";
import { usePoorConnection } from "./usePoorConnection";
import { useProximityLock } from "./useProximityLock";
import { useRoomValue } from "./useRoomValue";
import { useControlsVisibility, useStageView } from "./useStageView";
import { withRoomNames } from "./withRoomNames";

interface InCallProps {
  conversationId: string;
  room: Room;
  /**
   * Goes to the signals of the room as `encryptedOnly`.
   */
  isSealed: boolean;
  /**
   * Null counts as not ringing.
   */
  call: CallState | null;
  meId: string;
  title: string;
  /** Also the call of a link. */
  isGroup: boolean;
  agreed: AgreedCall;
  usersById: ReadonlyMap<string, User>;
  /** Of the chat; a link has none. */
  memberIds: readonly string[];
  badge: ReactNode;
  onHangUp: () => void;
  onMinimize: () => void;
}

/**
 * Outside the component, so that each draw passes the same array.
 */
const CONNECTION_EVENTS = [RoomEvent.ConnectionStateChanged];
/** At most so often, a bad connection brings hidden controls back. */
const POOR_NOTICE_WAKE_MS = 60_000;

/** On a phone, more faces than these have to be smaller. */
const MOST_ROOMY_CELLS = 12;
/**
 * Compared with the shorter side of the window: from 600 on, even 13 faces keep their usual size.
 */
const LARGE_WINDOW = 600;
const SMALL_FACE = 44;
/** Of somebody who is alone. */
const LARGE_FACE = 120;

/** A call that this phone is in: who is there, and all that can be done. */
export default function InCall(props: InCallProps) {
  const { conversationId, room, isSealed, agreed, call, meId, title, isGroup, memberIds, badge } = props;
  const isVideo = agreed.kind === "video";
  const { width, height } = useWindowDimensions();
  const isLandscape = width > height;
  const view = useStageView();
  const people = useRoomPeople(room);
  const faces = useMemo(() => withRoomNames(props.usersById, people), [props.usersById, people]);
  // Without an entry, the name is the translated "Someone" and there is no picture.
  const faceOf = (userId: string) => {
    const { displayName = t("Someone"), avatarBlobId = null } = faces.get(userId) ?? {};
    return { displayName, avatarBlobId };
  };
  const nameOf = (userId: string) => faceOf(userId).displayName;
  // All before the first space: "One Two Three" gives "One", and a name without a space stays
  // whole. A split at a space yields at least one part, so there is something at index 0 even for
  // an empty name.
  const firstNameOf = (userId: string) => nameOf(userId).split(" ", 1)[0]!;

  const tellRaised = (userId: string) =>
    toast(t("{value} raised their hand ✋", { value: firstNameOf(userId) }));
  const signals = useCallSignals(room, tellRaised, isSealed);
  // Keeps its identity until one of the three changes. A fresh object on each draw would draw
  // every tile that reads the context again, in spite of their memo.
  const stage = useMemo(() => ({ meId, view, signals }), [meId, view, signals]);

  const tiles = useMemo(() => callTiles(people, call), [people, call]);
  const speakerId = useActiveSpeaker(room, meId);
  // The selector builds a new object each time it runs. `useShallow` compares the three fields and
  // gives back the earlier object if they match, so other changes in the store don't lead to a new
  // scene.
  const choices = useStore(
    view.store,
    useShallow(({ layout, pinnedId, isSwapped }) => ({ layout, pinnedId, isSwapped })),
  );
  const scene = useMemo(
    () => sceneOf({ tiles, meId, isVideo, isGroup, speakerId, choices }),
    [tiles, meId, isVideo, isGroup, speakerId, choices],
  );
  const { partner, backdrop, inset, body, othersVideo, canSwap } = scene;
  // Closes a circle: the choices of the view shape the scene, and the people of the scene go back
  // to the view. That is why it waits for an effect and isn't done while drawing.
  useEffect(
    () =>
      view.keepTo(
        scene.others.map(({ userId }) => userId),
        canSwap,
      ),
    [view, scene, canSwap],
  );

  // Reconnecting counts as not connected too. The status line, the hiding of controls, the notice
  // of a poor connection and the proximity lock all depend on it.
  const isConnected = useRoomValue(room, CONNECTION_EVENTS, () => room.state === "connected");
  const [isPanelOpen, setPanelOpen] = useState(false);
  const [isSheetOpen, setSheetOpen] = useState(false);
  const waiting = useLinkWaiting(conversationId);
  const hasScreenReader = useScreenReader();
  const isKeyboardInUse = useKeyboardInUse();
  // Several reasons share one flag here: people waiting at the link count as an open panel, a
  // ringing or interrupted call as settling, and a keyboard in use as a screen reader.
  const mayHide = controlsMayHide({
    video: othersVideo,
    panelOpen: isPanelOpen || isSheetOpen || waiting.people.length > 0,
    settling: !isConnected || call?.state === "ringing",
    screenReader: hasScreenReader || isKeyboardInUse,
  });
  const areControlsShown = useControlsVisibility(view, mayHide);
  const isPoor = usePoorConnection(room, isConnected);
  useWakes(view.wake, isPoor, waiting.people);
  useMouseMoves(view.wake);
  useCameraStart(room, agreed);
  // One's own camera is enough, even if nobody else shows a picture.
  useCallOrientation(othersVideo || Boolean(scene.me?.person?.camera));
  // Anybody's shared screen turns it off, but of the cameras just one's own does. While another
  // person's camera is the only picture, the lock stays on.
  useProximityLock(
    isConnected && !people.some(({ id, camera, screen }) => screen || (camera && id === meId)),
  );

  // A hero or a speaker counts as 0 cells and changes no sizes. In a window of 390 by 844, 13
  // cells are crowded and get faces of 44; a single cell gets 120; 5 cells get undefined, which
  // leaves the size to the variant of the tile.
  const cells = body?.kind === "grid" ? body.cells.length : 0;
  const isCrowded = cells > MOST_ROOMY_CELLS && Math.min(width, height) < LARGE_WINDOW;
  const faceSize = cells === 1 ? LARGE_FACE : isCrowded ? SMALL_FACE : undefined;
  // The tile on the stage has a fixed key, so a new speaker takes it over in place, while the
  // others are keyed by person and keep their state when they move. `faceOf` returns a new object
  // each time; spread into single props, its values still compare as equal in the memo of the
  // tile.
  const tileFor = (
    tile: CallTile,
    variant: TileVariant,
    more?: { isScreen?: boolean; faceSize?: number; maxWidth?: DimensionValue },
  ) => (
    <ParticipantTile
      key={variant === "stage" ? "stage" : tile.userId}
      {...{ userId: tile.userId, person: tile.person, status: tile.status, variant }}
      {...faceOf(tile.userId)}
      {...more}
    />
  );
  // Without a backdrop, the surface behind everything takes the taps that show or hide the
  // controls. It has to come first, so that the chrome lies above it, and the wrapper of the hero
  // takes no touches itself.
  return (
    <StageContext value={stage}>
      {!backdrop && (
        <Pressable
          accessible={false}
          tabIndex={-1}
          onPress={view.toggleControls}
          style={[StyleSheet.absoluteFill, styles.surface]}
        />
      )}
      <Chrome
        title={title}
        status={<CallStatus {...{ call, isConnected }} />}
        badge={badge}
        accessory={partner?.person && <PersonStatus participant={partner.person.participant} />}
        notice={isPoor ? t("Poor connection") : null}
        hidden={!areControlsShown}
        onTouch={view.wake}
        onMinimize={props.onMinimize}
        backdrop={backdrop && <Backdrop picture={backdrop} face={faceOf(backdrop.of.userId)} />}
        overlay={(bounds) =>
          inset && (
            <Inset
              picture={inset}
              face={faceOf(inset.of.userId)}
              canSwap={canSwap}
              bounds={body?.kind === "speaker" ? besideStrip(bounds, body.strip.length, isLandscape) : bounds}
              screen={{ width, height }}
              landscape={isLandscape}
              initialCorner={partner ? "top-right" : "bottom-right"}
            />
          )
        }
        controls={
          <CallControls
            {...{ room, call, isVideo, memberIds, nameOf, isPanelOpen }}
            layout={scene.layout}
            onPanelChange={setPanelOpen}
            onSheetChange={setSheetOpen}
            onHangUp={props.onHangUp}
          >
            <WaitingPills people={waiting.people} onDecide={waiting.decide} />
          </CallControls>
        }
      >
        {body?.kind === "hero" && (
          <View style={styles.hero}>
            <HeroTile key={body.tile.userId} tile={body.tile} {...faceOf(body.tile.userId)} />
          </View>
        )}
        {body?.kind === "grid" && (
          <Animated.View key="grid" entering={FadeIn.duration(Durations.base)} style={styles.fill}>
            {/* They come with it. Only who joins later has an entry of their own. */}
            <LayoutAnimationConfig skipEntering>
              <GridView
                cells={body.cells}
                landscape={isLandscape}
                crowded={isCrowded}
                render={(cell, maxWidth) => tileFor(cell, "cell", { maxWidth, faceSize })}
              />
            </LayoutAnimationConfig>
          </Animated.View>
        )}
        {body?.kind === "speaker" && (
          <Animated.View key="speaker" entering={FadeIn.duration(Durations.base)} style={styles.fill}>
            <LayoutAnimationConfig skipEntering>
              <SpeakerView
                stage={tileFor(body.stage.of, "stage", { isScreen: body.stage.isScreen })}
                strip={body.strip.map((tile) => tileFor(tile, "thumb"))}
                landscape={isLandscape}
              />
            </LayoutAnimationConfig>
          </Animated.View>
        )}
        {backdrop?.isScreen && areControlsShown && <ScreenCaption name={nameOf(backdrop.of.userId)} />}
        <FloatingReactions
          signals={signals}
          nameOf={(userId) => (userId === meId ? t("You") : firstNameOf(userId))}
        />
      </Chrome>
    </StageContext>
  );
}

/** Keeps one's own picture off the thumbs of the others. */
function besideStrip(bounds: Bounds, thumbs: number, isLandscape: boolean): Bounds {
  // The strip takes one thumb off the right edge in landscape and off the bottom in portrait,
  // however many thumbs it holds. If a thumb were 100 wide, a right edge of 800 would become 700.
  // Without thumbs, the bounds stay as they are.
  if (thumbs === 0) return bounds;
  return isLandscape
    ? { ...bounds, right: bounds.right - THUMB.width }
    : { ...bounds, bottom: bounds.bottom - THUMB.height };
}

/** What brings hidden controls back by itself. */
function useWakes(wake: () => void, isPoor: boolean, waiting: readonly { userId: string }[]) {
  // Infinitely long ago, so the first notice passes whatever the clock says.
  const lastNotice = useRef(Number.NEGATIVE_INFINITY);
  useEffect(() => {
    // Poor at 0 s wakes the controls. Better, then poor again at 30 s doesn't, as 30,000 is less
    // than 60,000; poor again at 70 s does. The time is noted just for a real wake, so skipped
    // notices don't prolong the wait.
    if (!isPoor || Date.now() - lastNotice.current < POOR_NOTICE_WAKE_MS) return;
    lastNotice.current = Date.now();
    wake();
  }, [isPoor, wake]);

  // Keeps ids for as long as the page is mounted: somebody who drops off the list and returns
  // causes no second haptic. As a ref, it draws nothing when it grows.
  const greeted = useRef(new Set<string>());
  useEffect(() => {
    // A new array with the same people ends here without a wake. Several newcomers at once give
    // one haptic and one wake.
    const newcomers = waiting.filter(({ userId }) => !greeted.current.has(userId));
    if (newcomers.length === 0) return;
    for (const { userId } of newcomers) greeted.current.add(userId);
    triggerHaptic("medium");
    wake();
  }, [waiting, wake]);
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  hero: { alignItems: "center", flex: 1, justifyContent: "center", pointerEvents: "box-none" },
  surface: { cursor: "auto" },
});
