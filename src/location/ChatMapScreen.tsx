/*
 * Shows a chat's people and meetups on one map, behind the chat's lock. The outer component reads
 * the route and decides between the lock screen and the map, so none of the map's queries run
 * while the chat is closed. The inner one reads the database live and hands the results to the
 * map, together with a header and a sharing panel. One clock value goes into the queries and the
 * map, so they work with the same moment.
 */
import { useLocalSearchParams } from "expo-router";
import { lazy, Suspense, useRef } from "react";
import { StyleSheet, View } from "react-native";
import { useAuthStore } from "../auth/authStore";
import { conversationTitle, getConversation } from "../db/conversationQueries";
import { useDbQuery } from "../db/liveQuery";
import { listMembers } from "../db/peopleQueries";
import { useUsersById } from "../db/useUsersById";
import { t } from "../foundation/i18n";
import { GateOver } from "../locks/GateOver";
import { useChatClosed } from "../locks/LockedGate";
import { ThemedView } from "../ui/Text";
import { useLeavePage } from "../ui/useLeavePage";
import { useNow } from "../ui/useNow";
import { SharePanel } from "./live/SharePanel";
import { MapHeader } from "./map/MapHeader";
import type { PeopleMapHandle } from "./map/PeopleMap";
import { meetupsOnMap } from "./meetups/meetupsOnMap";
import { chatMapPeople, sealedSharersIn, sharersIn } from "./shareQueries";

// The map's library is large, and comes with the first map.
const PeopleMap = lazy(() => import("./map/PeopleMap"));

/** Where the people of a chat are, and where they meet. */
export function ChatMapScreen() {
  const { id, meetup } = useLocalSearchParams<{ id: string; meetup?: string }>();
  const isClosed = useChatClosed(id);
  const leave = useLeavePage();
  // The key starts the map afresh when the route changes to another chat, so no state of the
  // former one stays.
  if (!isClosed) return <ChatMap key={id} id={id} meetupId={meetup} onLeave={leave} />;
  return (
    <View style={styles.fill}>
      <GateOver onClose={leave} />
    </View>
  );
}

interface ChatMapProps {
  id: string;
  meetupId?: string;
  onLeave: () => void;
}

function ChatMap({ id, meetupId, onLeave }: ChatMapProps) {
  const meId = useAuthStore(({ me }) => me?.id ?? "");
  const now = useNow();
  const chat = useDbQuery((db) => getConversation(db, id), [id], ["conversations"]);
  const members = useDbQuery((db) => listMembers(db, id), [id], ["conversation_members"]);
  const usersById = useUsersById();
  // The time is an input beside the tables, since the age of a position changes without any write.
  const friends = useDbQuery(
    (db) => chatMapPeople(db, id, meId, now),
    [id, meId, now],
    ["own_shares", "live_shares", "friend_locations", "users"],
  );
  const sharers = useDbQuery(
    (db) => sharersIn(db, id, now),
    [id, now],
    ["own_shares", "live_shares", "users"],
  );
  const sealed = useDbQuery((db) => [...sealedSharersIn(db, id)], [id], ["live_keys", "own_shares"]);
  const meetups = useDbQuery(
    (db) => meetupsOnMap(db, id, now, meetupId),
    [id, now, meetupId],
    ["messages", "reactions", "conversations"],
  );
  const map = useRef<PeopleMapHandle>(null);

  // A direct chat keeps the name of somebody who left it.
  const named = members.filter(({ leftAt }) => leftAt === null || chat?.kind === "direct");
  const memberIds = named.map(({ userId }) => userId);
  // Also stands in while the map's code loads, so going back works from the start. The length
  // check matters: `every` is true for an empty list, and a chat where nobody shares would count
  // as sealed.
  const header = (
    <MapHeader
      title={chat ? conversationTitle(chat, memberIds, usersById, meId) : t("Chat")}
      sharingCount={sharers.length}
      meetupCount={meetups.length}
      isSealed={sharers.length > 0 && sharers.every(({ user }) => sealed.includes(user.id))}
      onBack={onLeave}
    />
  );
  // There is no panel before the chat is read or after it was left. The map's handle is looked up
  // at the press, not while rendering, because it is empty until the lazy map has come.
  const panel = chat && !chat.left && (
    <SharePanel
      {...{ meId, sharers, now }}
      conversationId={id}
      onShowPeople={() => map.current?.showEveryone()}
    />
  );
  return (
    <ThemedView style={styles.fill}>
      <Suspense fallback={header}>
        <PeopleMap
          handle={map}
          {...{ meId, friends, meetups, now }}
          isSharing={sharers.some(({ user }) => user.id === meId)}
          top={header}
          bottom={panel || undefined}
          focusMeetupId={meetupId}
        />
      </Suspense>
    </ThemedView>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
