import { ScrollView, StyleSheet } from "react-native";
import { useDbQuery } from "../db/liveQuery";
import { listBlockedUsers } from "../db/peopleQueries";
import { t } from "../foundation/i18n";
import { unblock } from "../people/blocking";
import { Avatar } from "../ui/Avatar";
import { BottomSheet, SheetRow, SheetScroll } from "../ui/Sheet";
import { TapPause } from "../ui/TapPause";
import { ThemedText } from "../ui/Text";
import { Fonts, Spacing, useTheme } from "../ui/theme";

interface BlockedPeopleSheetProps {
  visible: boolean;
  onClose: () => void;
}

/**
 * The sheet is told that the content scrolls itself; the inner ScrollView grows with its rows up
 * to a height of 420 and scrolls beyond that.
 */
export function BlockedPeopleSheet({ visible, onClose }: BlockedPeopleSheetProps) {
  return (
    <BottomSheet ownScroll visible={visible} title={t("Blocked people")} onClose={onClose}>
      <SheetScroll>
        <ScrollView style={styles.list}>
          <BlockedPeople />
        </ScrollView>
      </SheetScroll>
    </BottomSheet>
  );
}

function BlockedPeople() {
  const theme = useTheme();
  const people = useDbQuery(listBlockedUsers, [], ["users"]);
  if (people.length === 0) {
    return (
      <ThemedText secondary style={styles.nobody}>
        {t("You have not blocked anyone.")}
      </ThemedText>
    );
  }
  // TapPause gets the ids in row order as one string, which changes whenever a row comes, goes or
  // moves: unblocking b turns "a,b,c" into "a,c", and c now sits where b was.
  return (
    <>
      {people.map((person) => (
        <SheetRow
          key={person.id}
          icon={
            <Avatar id={person.id} name={person.displayName} size={32} avatarBlobId={person.avatarBlobId} />
          }
          label={person.displayName}
          trailing={<ThemedText style={[styles.unblock, { color: theme.accent }]}>{t("Unblock")}</ThemedText>}
          onPress={() => void unblock(person)}
        />
      ))}
      <TapPause order={people.map(({ id }) => id).join()} />
    </>
  );
}

const styles = StyleSheet.create({
  list: { maxHeight: 420 },
  nobody: { padding: Spacing.four, textAlign: "center" },
  unblock: { fontFamily: Fonts.medium },
});
