/*
 * Shows a card in the chat list on the birthdays of the people the user knows, and opens a chat
 * with a wish ready to send. The outer component picks the people for today and draws the inner
 * card only if there are some. A press on the button finds the direct chat, puts a wish into the
 * shared draft store and goes there. Nothing is sent: the wish is only a draft.
 */
import { useState } from "react";
import { StyleSheet, View } from "react-native";
import Animated, { FadeInDown } from "react-native-reanimated";
import type { User } from "../../db/peopleQueries";
import { errorMessage } from "../../foundation/errorMessage";
import { t } from "../../foundation/i18n";
import { goToChat, pageInFront } from "../../links/goToChat";
import { directChatId } from "../../people/directChatId";
import { useDraftStore } from "../../sync/drafts";
import { Avatar } from "../../ui/Avatar";
import { ILLUSTRATIONS } from "../../ui/art";
import { tell } from "../../ui/ask";
import { Button } from "../../ui/Button";
import { FloatingIllustration } from "../../ui/EmptyState";
import { ThemedText } from "../../ui/Text";
import { Radius, Spacing, useTheme } from "../../ui/theme";
import { useToday } from "../../ui/useToday";
import { isBirthday } from "../birthdays";

interface BirthdayCardProps {
  meId: string;
  usersById: ReadonlyMap<string, User>;
}

/**
 * Limits the avatars, not the names: with six people the title names all six and four faces stand
 * below it.
 */
const MOST_FACES = 4;

/** On days when a friend has a birthday. */
export function BirthdayCard({ meId, usersById }: BirthdayCardProps) {
  // Comes from a hook and not from the default of isBirthday, so the card can follow the change of
  // day while it is on screen.
  const today = useToday();
  const people = [...usersById.values()].filter(
    ({ id, deleted, blocked, birthday }) =>
      id !== meId && !deleted && !blocked && isBirthday(birthday, today),
  );
  return people.length > 0 && <Card people={people} meId={meId} />;
}

function Card({ people, meId }: { people: User[]; meId: string }) {
  const theme = useTheme();
  const [isBusy, setBusy] = useState(false);
  // Never undefined, as BirthdayCard draws this only for a list with somebody in it. With several
  // people the button wishes just this one.
  const [first] = people;

  // The finally block also frees the button when openWithWish gives up without opening anything.
  const congratulate = async () => {
    setBusy(true);
    try {
      await openWithWish(first, meId);
    } catch (error) {
      void tell(t("Could not open the chat"), errorMessage(error));
    } finally {
      setBusy(false);
    }
  };
  return (
    <Animated.View
      entering={FadeInDown.duration(300)}
      style={[styles.card, { backgroundColor: theme.accentSoft }]}
    >
      <View style={styles.words}>
        <ThemedText type="bodyStrong" numberOfLines={2}>
          {t("🎂 {title} today", { title: titleFor(people.map(firstName)) })}
        </ThemedText>
        {people.length > 1 && (
          <View style={styles.faces}>
            {people.slice(0, MOST_FACES).map(({ id, displayName, avatarBlobId }) => (
              <Avatar key={id} id={id} name={displayName} size={28} avatarBlobId={avatarBlobId} />
            ))}
          </View>
        )}
        <Button
          icon="gift"
          title={
            people.length === 1 ? t("Say happy birthday") : t("Wish {value}", { value: firstName(first) })
          }
          loading={isBusy}
          onPress={congratulate}
          style={styles.button}
        />
      </View>
      <FloatingIllustration source={ILLUSTRATIONS.birthday} size={76} />
    </Animated.View>
  );
}

/** The chat, with a wish in its composer unless something stands there already. */
async function openWithWish(person: User, meId: string) {
  // Kept from before the wait, to be compared with the state after it.
  const [page, drafts] = [pageInFront(), useDraftStore.getState().byConversation];
  const chatId = await directChatId(person.id, meId);
  // Read again, because the earlier drafts may be out of date after the wait. The comparison below
  // is by identity, so a changed draft in another chat stops the wish as well.
  const { byConversation, set } = useDraftStore.getState();
  // In wide windows the card stands beside an open chat, and the person may have gone on writing there.
  if (pageInFront() !== page || byConversation !== drafts) return;
  // What the user had begun to write there stays, and the chat opens with it.
  if (!byConversation[chatId]) {
    set(chatId, { text: t("Happy birthday, {value}! 🎉🎂", { value: firstName(person) }), replyToId: null });
  }
  goToChat(chatId);
}

/**
 * Needs at least one name. Ann, Ben and Cem give "Ann, Ben" as value and "Cem" as value2, so the
 * title reads "Ann, Ben and Cem have birthdays".
 */
function titleFor(names: string[]): string {
  if (names.length === 1) return t("It's {value}'s birthday", { value: names[0] });
  const value = names.slice(0, -1).join(", ");
  return t("{value} and {value2} have birthdays", { value, value2: names.at(-1)! });
}

/**
 * "Ann Lee" gives "Ann"; a name without a space stays whole.
 */
function firstName({ displayName }: User): string {
  return displayName.split(" ")[0];
}

const styles = StyleSheet.create({
  card: {
    alignItems: "center",
    borderRadius: Radius.lg,
    flexDirection: "row",
    gap: Spacing.two,
    marginHorizontal: Spacing.three,
    marginVertical: Spacing.two,
    padding: Spacing.three,
  },
  words: { flex: 1, gap: Spacing.two },
  faces: { flexDirection: "row", gap: Spacing.one },
  button: { alignSelf: "flex-start", paddingHorizontal: 14 },
});
