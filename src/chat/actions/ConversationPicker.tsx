/*
 * Offers chats, and broadcast lists if the caller takes them, in a sheet where one tap picks.
 * ConversationPicker holds the sheet, while Targets inside it reads the chats once and keeps their
 * order for as long as it is mounted. Picks only report back through the callbacks; closing is
 * left to the owner.
 */
import { useState } from "react";
import { FlatList, StyleSheet, View } from "react-native";
import { type BroadcastList, useBroadcastStore } from "../../broadcast/broadcastStore";
import { ChatPicture } from "../../chats/ChatPicture";
import { db } from "../../db/connection";
import { conversationTitle } from "../../db/conversationQueries";
import type { User } from "../../db/peopleQueries";
import { t } from "../../foundation/i18n";
import { useHiddenChats } from "../../locks/chatLock";
import { Icon } from "../../ui/Icon";
import { BottomSheet, SheetRow, SheetScroll } from "../../ui/Sheet";
import { ThemedText } from "../../ui/Text";
import { Spacing, useTheme } from "../../ui/theme";
import { forwardTargets } from "./forwardTargets";

interface ConversationPickerProps extends TargetsProps {
  visible: boolean;
  title: string;
  onClose: () => void;
}

interface TargetsProps {
  meId: string;
  usersById: ReadonlyMap<string, User>;
  /** The owner closes the sheet. */
  onPick: (conversationId: string) => void;
  /** Without it, only chats are offered. */
  onPickList?: (list: BroadcastList) => void;
}

/**
 * Whatever isn't for the sheet itself is collected in targets and passed on whole, so a new field
 * in TargetsProps reaches Targets without a change here.
 */
export function ConversationPicker({ visible, title, onClose, ...targets }: ConversationPickerProps) {
  return (
    <BottomSheet ownScroll visible={visible} onClose={onClose} title={title}>
      <Targets {...targets} />
    </BottomSheet>
  );
}

/** Exists while the sheet is open. One tap sends, so nobody who writes meanwhile may take the place under a finger. */
function Targets({ meId, usersById, onPick, onPickList }: TargetsProps) {
  // Applied at each draw, outside the kept list: a chat that becomes hidden can drop out, while
  // the order of the others stays.
  const hiddenChats = useHiddenChats();
  // The function form matters: React runs it for the first draw only, so the database isn't read
  // again at each later one. Moving this state up into ConversationPicker would keep the list from
  // one opening to the next.
  const [targets] = useState(() => forwardTargets(db, meId, usersById));
  return (
    <SheetScroll>
      <FlatList
        data={targets.filter(({ conversation }) => !hiddenChats.has(conversation.id))}
        keyExtractor={({ conversation }) => conversation.id}
        renderItem={({ item }) => {
          // Worked out at each draw from the current usersById, so a name can change in a row that
          // keeps its place.
          const title = conversationTitle(item.conversation, item.memberIds, usersById, meId);
          return (
            <SheetRow
              icon={<ChatPicture {...{ item, title, usersById, meId }} size={AVATAR_SIZE} />}
              label={title}
              maxLines={1}
              onPress={() => onPick(item.conversation.id)}
            />
          );
        }}
        ListHeaderComponent={onPickList && <BroadcastLists onPick={onPickList} />}
        ListEmptyComponent={
          <ThemedText secondary style={styles.empty}>
            {t("No chats yet")}
          </ThemedText>
        }
        style={styles.list}
      />
    </SheetScroll>
  );
}

/**
 * Stands as the header of the chat list, so it scrolls along with the chats and is drawn even when
 * there are none.
 */
function BroadcastLists({ onPick }: { onPick: (list: BroadcastList) => void }) {
  const theme = useTheme();
  // Read live, unlike the chats below it: a list added or removed while the sheet is open shifts
  // the rows.
  const lists = useBroadcastStore((store) => store.lists);
  return lists.map((list) => (
    <SheetRow
      key={list.id}
      icon={
        <View style={[styles.tile, { backgroundColor: theme.accentSoft }]}>
          <Icon name="megaphone" size={18} color={theme.accent} />
        </View>
      }
      label={list.name}
      maxLines={1}
      spoken={t("Broadcast list {name}", { name: list.name })}
      trailing={<ThemedText secondary>{list.userIds.length}</ThemedText>}
      onPress={() => onPick(list)}
    />
  ));
}

/**
 * Sizes the chat pictures and the broadcast tiles alike, so that both kinds of row line up. Half
 * of it, 20, as the radius makes the tile a circle.
 */
const AVATAR_SIZE = 40;

const styles = StyleSheet.create({
  list: { maxHeight: 420 },
  tile: {
    alignItems: "center",
    borderRadius: AVATAR_SIZE / 2,
    height: AVATAR_SIZE,
    justifyContent: "center",
    width: AVATAR_SIZE,
  },
  empty: { padding: Spacing.four, textAlign: "center" },
});
