/*
 * Lists the people missing from a call, with a button to ring each of them and one to ring them
 * all. It holds no state: a press hands ids to the callback, and a row changes when new people
 * come in from above. Someone who is being rung already shows a note in place of the button, and
 * is left out when everyone is rung.
 */
import { ScrollView, StyleSheet, Text, View } from "react-native";
import { t } from "../../foundation/i18n";
import { Icon } from "../../ui/Icon";
import { PressableScale } from "../../ui/PressableScale";
import { TapPause } from "../../ui/TapPause";
import { Fonts, Radius, Spacing } from "../../ui/theme";

/**
 * Only "ringing" takes the button away. Someone who declined can be rung again, with a note that
 * they did, and someone away gets the button without a note.
 */
export interface AbsentPerson {
  id: string;
  name: string;
  status: "ringing" | "declined" | "away";
  /** The ring hasn't got to their phone yet. */
  calling: boolean;
}

interface RingListProps {
  people: readonly AbsentPerson[];
  /**
   * Takes a list in both cases: one id from a row, or several from the button above.
   */
  onRing: (userIds: string[]) => void;
}

/** Members of the chat who are missing, to be rung once more. */
export function RingList({ people, onRing }: RingListProps) {
  // Those who can be rung now. With one person ringing, one declined and one away, it holds the
  // last two ids, and the button for everyone appears. With a single id left it stays hidden, as
  // that person's own row does the same.
  const silent = people.filter(({ status }) => status !== "ringing").map(({ id }) => id);
  return (
    <View>
      <View style={styles.line}>
        <Text accessibilityRole="header" style={styles.title}>
          {t("Not in the call")}
        </Text>
        {silent.length > 1 && (
          <PressableScale
            accessibilityRole="button"
            accessibilityLabel={t("Ring everyone not in the call")}
            haptic="selection"
            hitSlop={12}
            onPress={() => onRing(silent)}
            scaleTo={0.95}
          >
            <Text style={styles.all}>{t("Ring everyone")}</Text>
          </PressableScale>
        )}
      </View>
      <ScrollView nestedScrollEnabled style={styles.list}>
        {people.map((person) => (
          <AbsentRow key={person.id} person={person} onRing={() => onRing([person.id])} />
        ))}
        <TapPause comesAlone order={people.map(({ id }) => id).join()} />
      </ScrollView>
    </View>
  );
}

function AbsentRow({ person, onRing }: { person: AbsentPerson; onRing: () => void }) {
  // The calling flag matters only while the status is "ringing", where it chooses between the two
  // notes.
  const { name, status, calling } = person;
  return (
    <View style={[styles.line, styles.row]}>
      <View style={styles.words}>
        <Text numberOfLines={1} style={styles.name}>
          {name}
        </Text>
        {status === "declined" && <Text style={styles.note}>{t("Declined")}</Text>}
      </View>
      {status === "ringing" ? (
        <Text style={styles.note}>{t(calling ? "Calling…" : "Ringing…")}</Text>
      ) : (
        <PressableScale
          accessibilityRole="button"
          accessibilityLabel={t("Ring {name}", { name })}
          haptic="selection"
          hitSlop={6}
          onPress={onRing}
          scaleTo={0.95}
          style={styles.ring}
        >
          <Icon name="call" size={13} color="#0F1426" />
          <Text style={styles.ringText}>{t("Ring")}</Text>
        </PressableScale>
      )}
    </View>
  );
}

/**
 * The list shows four rows of 44 within its 176 and scrolls beyond that. It lies inside the
 * panel's own scroll view, which is why nested scrolling is enabled on it.
 */
const styles = StyleSheet.create({
  line: { alignItems: "center", flexDirection: "row", gap: Spacing.two, justifyContent: "space-between" },
  title: { color: "rgba(255,255,255,0.7)", fontFamily: Fonts.medium, fontSize: 13 },
  all: { color: "#FFC857", fontFamily: Fonts.semibold, fontSize: 13 },
  list: { maxHeight: 176 },
  row: { minHeight: 44 },
  words: { flex: 1 },
  name: { color: "#FFFFFF", fontFamily: Fonts.medium, fontSize: 15, lineHeight: 20 },
  note: { color: "rgba(255,255,255,0.7)", fontFamily: Fonts.regular, fontSize: 13, lineHeight: 18 },
  ring: {
    alignItems: "center",
    backgroundColor: "#FFFFFF",
    borderRadius: Radius.pill,
    flexDirection: "row",
    gap: 5,
    minHeight: 32,
    paddingHorizontal: 12,
  },
  ringText: { color: "#0F1426", fontFamily: Fonts.semibold, fontSize: 13 },
});
