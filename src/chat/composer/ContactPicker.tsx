/*
 * Shows a sheet with a searchable list of people and reports the one that is pressed. The outer
 * component owns only the sheet; the search text lives in `People`, inside it. A pick goes from
 * the row through `onPick` straight to the owner, which decides what to send and when to close.
 */
import { useState } from "react";
import { FlatList, StyleSheet, View } from "react-native";
import { useDbQuery } from "../../db/liveQuery";
import { listUsers, type User } from "../../db/peopleQueries";
import { t } from "../../foundation/i18n";
import { FriendSearch } from "../../people/FriendSearch";
import { isFoundBy } from "../../people/names";
import { KEPT_TAPS } from "../../platform/keptTaps";
import { Avatar } from "../../ui/Avatar";
import { PressableScale } from "../../ui/PressableScale";
import { BottomSheet, SheetScroll } from "../../ui/Sheet";
import { TapPause } from "../../ui/TapPause";
import { ThemedText } from "../../ui/Text";
import { Spacing } from "../../ui/theme";

/**
 * Takes in the props of the list, so whatever is not about the sheet can be passed on to `People`
 * as it is.
 */
interface ContactPickerProps extends PeopleProps {
  visible: boolean;
  onClose: () => void;
}

interface PeopleProps {
  /**
   * The user's own id, needed to leave them out of the list.
   */
  meId: string;
  /** The owner closes the sheet. */
  onPick: (user: User) => void;
}

/** Chooses somebody whose contact is to be sent. */
export function ContactPicker({ visible, onClose, ...people }: ContactPickerProps) {
  return (
    <BottomSheet ownScroll visible={visible} onClose={onClose} title={t("Send a contact")}>
      <People {...people} />
    </BottomSheet>
  );
}

/** Exists while the sheet is open, so every opening begins with an empty search. */
function People({ meId, onPick }: PeopleProps) {
  const users = useDbQuery(listUsers, [], ["users"]);
  const [search, setSearch] = useState("");
  // Oneself, deleted users and blocked users are dropped before the search is asked. Of five
  // users, with one of each, two are left for the search to match. "No matches" therefore also
  // appears when nobody can be chosen at all.
  const people = users.filter(
    (user) => user.id !== meId && !user.deleted && !user.blocked && isFoundBy(search, user),
  );
  // `TapPause` gets the order of all users, not of the filtered ones. Typing in the search leaves
  // that string as it was, while a person who is added, removed or moved changes it.
  return (
    <View style={styles.column}>
      <View style={styles.search}>
        <FriendSearch value={search} onChangeText={setSearch} />
      </View>
      <SheetScroll>
        <FlatList
          data={people}
          keyExtractor={({ id }) => id}
          renderItem={({ item }) => <Person user={item} onPress={() => onPick(item)} />}
          ListEmptyComponent={
            <ThemedText secondary style={styles.nobody}>
              {t("No matches")}
            </ThemedText>
          }
          {...KEPT_TAPS}
          style={styles.list}
        />
      </SheetScroll>
      <TapPause order={users.map(({ id }) => id).join()} />
    </View>
  );
}

/**
 * The row has one spoken label that says what a press does, built from the display name; the
 * username is only shown.
 */
function Person({ user, onPress }: { user: User; onPress: () => void }) {
  const { id, displayName, username, avatarBlobId } = user;
  return (
    <PressableScale
      accessibilityRole="button"
      accessibilityLabel={t("Send {name}’s contact", { name: displayName })}
      onPress={onPress}
      scaleTo={0.985}
      style={styles.row}
    >
      <Avatar id={id} name={displayName} avatarBlobId={avatarBlobId} size={40} />
      <View style={styles.words}>
        <ThemedText type="bodyStrong" numberOfLines={1}>
          {displayName}
        </ThemedText>
        <ThemedText type="small" secondary numberOfLines={1}>
          {`@${username}`}
        </ThemedText>
      </View>
    </PressableScale>
  );
}

/**
 * The list grows up to 380 and scrolls beyond that. The negative `outlineOffset` draws the focus
 * outline inside the row, where the edge of the list cannot cut it off. `minWidth: 0` lets long
 * names be shortened beside the avatar.
 */
const styles = StyleSheet.create({
  column: { flexShrink: 1 },
  search: { paddingBottom: Spacing.two, paddingHorizontal: Spacing.three },
  list: { maxHeight: 380 },
  row: {
    alignItems: "center",
    flexDirection: "row",
    gap: 12,
    outlineOffset: -2,
    paddingHorizontal: Spacing.four,
    paddingVertical: Spacing.two,
  },
  words: { flex: 1, minWidth: 0 },
  nobody: { padding: Spacing.four, textAlign: "center" },
});
