/*
 * Ranks the people of the chat by name, message count and a bar for their share, under a title
 * that names the one who talks the most. Both the title's person and the order of the rows come
 * ready from the stats. `nameOf` gives the names to show, while the avatar takes its name and
 * picture from the user record, which may be missing.
 */
import { StyleSheet, Text, View } from "react-native";
import { t } from "../../foundation/i18n";
import { Avatar } from "../../ui/Avatar";
import { Fonts, Spacing } from "../../ui/theme";
import { Bar, In } from "../motion";
import { Panel } from "../Panel";
import { grouped } from "../wording";
import { Kicker, Title, WHITE } from "../words";
import { useWrappedYear } from "../wrappedYear";

/**
 * A larger chat is cut to the first five as `stats.people` has them; `slice` does not sort, so the
 * list has to arrive in the order wanted.
 */
const SHOWN_PEOPLE = 5;

export function PeopleSlide() {
  const { stats, nameOf, userOf, isMe } = useWrappedYear();
  // Can be missing, and then the rows stand without a title. "You" needs a sentence of its own, as
  // the verb changes with it.
  const { chatterbox } = stats;
  // `share` is a part of 1, which `Bar` turns into percent. A bar starts filling 100 ms after its
  // row begins to come in: for the third row that is 540 ms after 440.
  return (
    <>
      <Kicker>{t("The talkers")}</Kicker>
      {chatterbox && (
        <Title>
          {isMe(chatterbox.userId)
            ? t("You talk the most")
            : t("{name} talks the most", { name: nameOf(chatterbox.userId) })}
        </Title>
      )}
      <View style={styles.rows}>
        {stats.people.slice(0, SHOWN_PEOPLE).map(({ userId, messages, share }, index) => (
          <In key={userId} delay={200 + 120 * index}>
            <Panel style={styles.row}>
              <Avatar
                id={userId}
                name={userOf(userId)?.displayName ?? "?"}
                avatarBlobId={userOf(userId)?.avatarBlobId}
                size={40}
              />
              <View style={styles.about}>
                <View style={styles.words}>
                  <Text numberOfLines={1} style={styles.name}>
                    {nameOf(userId)}
                  </Text>
                  <Text style={styles.count}>{grouped(messages)}</Text>
                </View>
                <Bar share={share} delay={300 + 120 * index} />
              </View>
            </Panel>
          </In>
        ))}
      </View>
    </>
  );
}

const styles = StyleSheet.create({
  rows: { alignSelf: "stretch", gap: Spacing.two, marginTop: Spacing.three },
  row: { alignItems: "center", flexDirection: "row", gap: 12, padding: 12 },
  about: { flex: 1, gap: 6 },
  words: { alignItems: "baseline", flexDirection: "row", gap: Spacing.two, justifyContent: "space-between" },
  name: { color: WHITE, flexShrink: 1, fontFamily: Fonts.semibold, fontSize: 17, lineHeight: 22 },
  count: { color: WHITE, fontFamily: Fonts.displaySemibold, fontSize: 14, lineHeight: 22 },
});
