/*
 * Shows a chat's friends and meetups on a map, with a card for whatever is selected and a panel
 * when there is none. The selection holds only ids: cardOf looks them up at each render, so an
 * open card follows new data and vanishes with its subject. The camera's zoom, slightly delayed,
 * goes into mapItems, whose groups decide between friend pins and group pins. Presses on pins
 * change the selection or move the camera. The measured height of the card or panel in turn places
 * the toasts and buttons.
 */
import {
  type ReactNode,
  type Ref,
  useDeferredValue,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { type LayoutChangeEvent, StyleSheet, useWindowDimensions, View } from "react-native";
import Animated, { FadeInDown, FadeOutDown } from "react-native-reanimated";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import type { LiveMeetup } from "../../db/meetupQueries";
import { useUsersById } from "../../db/useUsersById";
import { errorMessage } from "../../foundation/errorMessage";
import { t } from "../../foundation/i18n";
import { appSettings } from "../../platform/appSettings";
import { location } from "../../platform/location";
import { MapView } from "../../platform/MapView";
import { ask, tell } from "../../ui/ask";
import { IconButton } from "../../ui/IconButton";
import { askIfNeeded } from "../../ui/prompts";
import { useToastsAbove } from "../../ui/useToastsAbove";
import { CardShell, PANEL_WIDTH } from "../cards/CardShell";
import { FriendCard } from "../cards/FriendCard";
import { GroupCard } from "../cards/GroupCard";
import { MeetupCard } from "../cards/MeetupCard";
import type { FriendOnMap } from "../shareQueries";
import { FriendPin, GroupPin, MeetupPin } from "./MapPins";
import { boundsOf, LABEL_ZOOM, spreadMeters } from "./mapGeometry";
import { mapItems, meetupPlace, placeOf, type Selection } from "./mapItems";
import { useMapLook } from "./mapLook";
import { useArrival } from "./useArrival";
import { useCamera } from "./useCamera";

export interface PeopleMapHandle {
  showEveryone(): void;
}

interface PeopleMapProps {
  handle: Ref<PeopleMapHandle>;
  meId: string;
  /**
   * A change of this makes the map look at the location access again.
   */
  isSharing: boolean;
  friends: FriendOnMap[];
  /** The soonest first. */
  meetups: LiveMeetup[];
  now: number;
  top?: ReactNode;
  /** Gives way to a card. */
  bottom?: ReactNode;
  /**
   * Opened once for each new id, as soon as that meetup is in the list.
   */
  focusMeetupId?: string;
}

const MARGIN = 16;
/** What the header, the buttons and the space around them need above a panel, and the buttons beside it. */
const LEAST_ABOVE = 260;
const BESIDE = 90;
const FIT_MS = 600;
const FIRST_FIT_MS = 800;
const FRIEND_ZOOM = 15;
const MEETUP_ZOOM = 14.5;
const MY_ZOOM = 14;
/** Closer together, no zoom shows people apart. */
const GROUP_SPREAD_M = 60;

/** One chat's people and meetups. */
export default function PeopleMap(props: PeopleMapProps) {
  const { handle, meId, isSharing, friends, meetups, now, top, bottom, focusMeetupId } = props;
  const insets = useSafeAreaInsets();
  // Goes by the first friend, or else the first meetup; with neither it gets undefined.
  const look = useMapLook(friends[0]?.location ?? meetups[0]?.content);
  const usersById = useUsersById();
  const [selection, setSelection] = useState<Selection | null>(null);
  const [cardHeight, onCardLayout] = useHeight();
  const [panelHeight, onPanelLayout] = useHeight();
  // False until access was found to be granted, by `showMe` or by the button. The person's own
  // position on the map depends on it.
  const [isAllowed, setAllowed] = useState(false);
  // Stays the same array until the friends or meetups change, so a mere tick of the clock brings
  // no new places.
  const places = useMemo(() => [...friends.map(placeOf), ...meetups.map(meetupPlace)], [friends, meetups]);
  // Null means that there is no panel, as opposed to 0, a panel that has not been measured yet.
  const camera = useCamera(places, bottom ? panelHeight : null);
  useArrival(meetups, meId, now, isAllowed);
  // An effect event, so it sees the current places and camera without the effect running again for
  // each of their changes. The last known position is tried first, and a new one is requested only
  // if that is missing.
  const showMe = useEffectEvent(async () => {
    const { granted } = await location.access();
    setAllowed(granted);
    // The state is set before this, also when access is refused, so the person's own position
    // disappears once access is taken away.
    if (!granted || places.length > 0) return;
    // With nobody else to look at, the map begins at the person's own place.
    camera.centerOn((await location.lastKnown()) ?? (await location.current()), MY_ZOOM, FIT_MS);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever begins to share was asked for access
  useEffect(() => {
    showMe().catch(() => {}); // the button asks again
  }, [isSharing]);

  // A hundred pins that regroup can wait a little; the map that moves under them can't.
  const shownZoom = useDeferredValue(camera.shownZoom);
  const selectedFriend = selection?.kind === "friend" ? selection.id : null;
  // `now` is not a dependency, so the groups aren't worked out again just because time goes by.
  const { groups, standing } = useMemo(
    () => mapItems(friends, meetups, shownZoom, selectedFriend),
    [friends, meetups, shownZoom, selectedFriend],
  );

  // The explicit way to one's own place. Unlike `showMe`, it may ask for access, explains a
  // refusal and reports errors.
  const centerOnMe = async () => {
    try {
      const { granted } = await askIfNeeded(location.access, location.askAccess);
      setAllowed(granted);
      if (granted) camera.centerOn(await location.current(), MY_ZOOM, FIT_MS);
      else await explainAccess();
    } catch (error) {
      void tell(t("Could not find you"), errorMessage(error));
    }
  };
  const fitAll = (durationMs = FIT_MS) => {
    // When the camera has nothing to fit, the person's own place is shown instead, which can bring
    // up the question for access.
    if (!camera.fitAll(durationMs)) void centerOnMe();
  };
  // Also called from the card of a group, which replaces that card with the friend's. If the
  // friend has just left, the camera stays put and cardOf shows nothing.
  const selectFriend = (id: string) => {
    setSelection({ kind: "friend", id });
    const friend = friends.find(({ user }) => user.id === id);
    if (friend) camera.flyTo(friend.location, FRIEND_ZOOM);
  };
  const selectMeetup = (id: string) => {
    setSelection({ kind: "meetup", id });
    const meetup = meetups.find(({ message }) => message.id === id);
    if (meetup) camera.flyTo(meetup.content, MEETUP_ZOOM);
  };
  const openGroup = (members: FriendOnMap[]) => {
    const spots = members.map(placeOf);
    // Members spread over 45 m open as a list in a card, since zooming in would not part them;
    // spread over 200 m, the camera moves in on them.
    if (spreadMeters(spots) <= GROUP_SPREAD_M) {
      setSelection({ kind: "group", ids: spots.map(({ id }) => id) });
      return;
    }
    // The bottom leaves room for the panel as well: with one 180 high it is 220 + 180 = 400.
    const padding = { top: 160, right: 90, bottom: 220 + panelHeight, left: 90 };
    // Bounds exist because only groups of two or more get a pin that leads here.
    camera.frame(boundsOf(spots)!, padding, 500);
  };
  // The pins need lasting functions: FriendPin would be drawn anew for new ones, and the other two
  // keep the ones they were last drawn with.
  const pins = useLasting({ selectFriend, selectMeetup, openGroup });
  // Without a dependency list, so the handle gets the `fitAll` of the latest render.
  useImperativeHandle(handle, () => ({ showEveryone: () => fitAll() }));

  // What was missing when the map opened comes into view once.
  const hasFramed = useRef(places.length > 0);
  // Refs and not state: noting what was already done must not cause another render.
  const focusedId = useRef<string | undefined>(undefined);
  // Runs after each render, and the two refs keep it from repeating itself. The general framing
  // comes first, so that the flight to a wanted meetup has the last word.
  useEffect(() => {
    if (!hasFramed.current && places.length > 0) {
      hasFramed.current = true;
      fitAll(FIRST_FIT_MS);
    }
    // Once shown, the same id is left alone, so closing its card or moving the map is not undone
    // by the next render. Another id counts as a new wish.
    if (!focusMeetupId || focusedId.current === focusMeetupId) return;
    // The meetup may not have arrived yet. Its id isn't noted then, so a later render tries again.
    if (!meetups.some(({ message }) => message.id === focusMeetupId)) return;
    // Without this note, the state that `selectMeetup` sets would lead to a render and back here,
    // without end.
    focusedId.current = focusMeetupId;
    selectMeetup(focusMeetupId);
  });

  const card = cardOf(selection, props, usersById, selectFriend, () => setSelection(null));
  const base = insets.bottom + MARGIN;
  // A card goes before the panel, which isn't drawn beside one. Both heights keep their last
  // measurement, so they count only while their view is shown.
  const covered = card ? cardHeight : bottom ? panelHeight : 0;
  // With a lower inset of 34 the base is 34 + 16 = 50, and a card 200 high puts toasts at 50 + 200
  // + 16 = 266. With nothing at the bottom it is 0.
  useToastsAbove(covered > 0 ? base + covered + MARGIN : 0);
  const { width, height } = useWindowDimensions();
  // In a window 700 high, a card of 480 leaves 220, less than the 260 needed above it. The buttons
  // then move down beside it, but only if the window is wide enough for both; otherwise they stay
  // above.
  const isLow = height - covered < LEAST_ABOVE && width > PANEL_WIDTH + BESIDE;
  return (
    <View style={styles.fill}>
      <MapView
        handle={camera.handle}
        {...look}
        start={camera.start}
        showsMe={isAllowed}
        credits={{ top: insets.top + MARGIN, right: MARGIN }}
        onPress={() => setSelection(null)}
        onMoveEnd={camera.onMoveEnd}
      >
        {groups.map(({ lead, members }) => {
          // Friends who stand alone come as groups of one and get a pin of their own below.
          if (members.length > 1) {
            const friendsThere = members.map(({ friend }) => friend);
            return <GroupPin key={`group-${lead.id}`} members={friendsThere} onOpen={pins.openGroup} />;
          }
          const isSelected = lead.id === selectedFriend;
          return (
            <FriendPin
              key={lead.id}
              {...{ now, isSelected }}
              friend={lead.friend}
              isExpanded={isSelected || shownZoom >= LABEL_ZOOM}
              onSelect={pins.selectFriend}
            />
          );
        })}
        {meetups.map((meetup) => (
          <MeetupPin
            key={`meetup-${meetup.message.id}`}
            {...{ meetup, now }}
            isSelected={selection?.kind === "meetup" && selection.id === meetup.message.id}
            people={standing.get(meetup.message.id)}
            onSelect={pins.selectMeetup}
          />
        ))}
      </MapView>
      {bottom && !card && (
        <Animated.View
          entering={FadeInDown.duration(220)}
          exiting={FadeOutDown.duration(160)}
          onLayout={onPanelLayout}
          style={[styles.panel, { bottom: base }]}
        >
          {bottom}
        </Animated.View>
      )}
      {card && (
        <CardShell key={card.key} bottom={base} onLayout={onCardLayout}>
          {card.content}
        </CardShell>
      )}
      <View style={[styles.controls, { bottom: isLow ? base : base + covered + MARGIN }]}>
        <IconButton
          icon="people"
          variant="glass"
          accessibilityLabel={t("Show everyone")}
          onPress={() => fitAll()}
        />
        <IconButton
          icon="locate"
          variant="glass"
          accessibilityLabel={t("Center on me")}
          onPress={() => void centerOnMe()}
        />
      </View>
      {top && <View style={[styles.top, { top: insets.top + 8 }]}>{top}</View>}
    </View>
  );
}

/** Null when what was selected is not on the map any more. */
function cardOf(
  selection: Selection | null,
  { friends, meetups, meId, now }: PeopleMapProps,
  usersById: ReturnType<typeof useUsersById>,
  onSelect: (userId: string) => void,
  onClose: () => void,
): { key: string; content: ReactNode } | null {
  // The friend is looked up by id at each render, so the card gets the newest position and not the
  // one from the time of the press.
  if (selection?.kind === "friend") {
    const friend = friends.find(({ user }) => user.id === selection.id);
    if (!friend) return null;
    // The id is in the key, so choosing another friend mounts a new card, while new data for the
    // same one keeps it.
    return { key: `f-${selection.id}`, content: <FriendCard {...{ friend, meId, now, onClose }} /> };
  }
  if (selection?.kind === "meetup") {
    const meetup = meetups.find(({ message }) => message.id === selection.id);
    if (!meetup) return null;
    const card = { meetup, meId, now, usersById, friends, onClose };
    return { key: `m-${selection.id}`, content: <MeetupCard {...card} /> };
  }
  // Those who are no longer on the map drop out, and the card stays as long as one member is left.
  // Without any selection the list is empty too, which gives null.
  const members = selection ? friends.filter(({ user }) => selection.ids.includes(user.id)) : [];
  if (members.length === 0) return null;
  return { key: "group", content: <GroupCard {...{ members, now, onSelect, onClose }} /> };
}

async function explainAccess() {
  // Can be missing, and then the dialog comes without the button for the settings.
  const { open } = appSettings;
  const answer = await ask({
    title: t("Location is off"),
    message: t("Allow location for Tolvex to show where you are."),
    buttons: [
      { key: "later", label: t("Not now"), style: "cancel" },
      ...(open ? [{ key: "open", label: t("Open Settings") }] : []),
    ],
  });
  // Any other answer leaves things as they are.
  if (answer === "open") open?.();
}

/** Functions that stay the same objects and do what the latest ones do: with new ones, each pin would be drawn anew. */
function useLasting<Actions extends Record<string, (subject: never) => void>>(actions: Actions): Actions {
  const latest = useRef(actions);
  // Runs after each commit and before ordinary effects, so a press or an effect that follows
  // reaches the newest functions.
  useLayoutEffect(() => {
    latest.current = actions;
  });
  // The initializer runs once, so the names are those of the first render: a function added later
  // would be missing. Each wrapper looks up its target when called, not when made.
  const [lasting] = useState(() => {
    const names = Object.keys(actions);
    return Object.fromEntries(names.map((name) => [name, (subject: never) => latest.current[name](subject)]));
  });
  return lasting as Actions;
}

/**
 * Gives 0 until the first layout. Thanks to the rounding, a change from 180.2 to 180.4 sets 180
 * again and causes no new layout of what depends on it.
 */
function useHeight() {
  const [height, setHeight] = useState(0);
  const measure = ({ nativeEvent }: LayoutChangeEvent) => setHeight(Math.round(nativeEvent.layout.height));
  return [height, measure] as const;
}

/**
 * The panel is held at both sides but limited in width, so in a wide window it stays on the left
 * and leaves room for the buttons on the right. `box-none` lets touches beside the content of
 * `top` reach the map.
 */
const styles = StyleSheet.create({
  fill: { flex: 1, overflow: "hidden" },
  panel: { left: MARGIN, maxWidth: PANEL_WIDTH, position: "absolute", right: MARGIN },
  controls: { gap: 8, position: "absolute", right: MARGIN },
  top: { left: 0, pointerEvents: "box-none", position: "absolute", right: 0 },
});
