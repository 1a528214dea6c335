/*
 * Lets a person tick who takes part in a draw and hands the ticked ids to onDraw. Who can be
 * ticked follows from the chat's facts, while the ticks are local state; the draw is the overlap
 * of the two, and both the pills and the button read that overlap. A tap passes it through
 * withOrWithout, which adds or removes one id within the limit, and the result becomes the new
 * state.
 */
import { useMemo, useState } from "react";
import { StyleSheet, View } from "react-native";
import type { User } from "../../../db/peopleQueries";
import { t } from "../../../foundation/i18n";
import { LIMITS } from "../../../model/limits";
import { Avatar } from "../../../ui/Avatar";
import { Button } from "../../../ui/Button";
import { SHEET_FORM } from "../../../ui/FormParts";
import { Icon } from "../../../ui/Icon";
import { PressableScale } from "../../../ui/PressableScale";
import { SheetStep } from "../../../ui/SheetStep";
import { ThemedText } from "../../../ui/Text";
import { Radius, Spacing, useTheme } from "../../../ui/theme";
import { useChatControls, useChatFacts } from "../../chatControls";
import { withOrWithout } from "./choices";

/** Asks who may have to pay. At first everybody, as far as there is room. */
export function DrawStep({ onDraw }: { onDraw: (userIds: string[]) => void }) {
  const { meId } = useChatControls();
  const people = usePeople();
  // The initialiser runs at the first render alone, so somebody who joins later shows up unticked.
  // With more members than MAX_GAME_OPTIONS, those beyond it start unticked too and can come in
  // once another is taken out.
  const [chosen, setChosen] = useState(() => people.slice(0, LIMITS.MAX_GAME_OPTIONS).map(({ id }) => id));
  // Somebody may leave the chat meanwhile.
  const draw = chosen.filter((userId) => people.some(({ id }) => id === userId));
  return (
    <SheetStep style={SHEET_FORM}>
      <ThemedText secondary>{t("Who is in the draw? The wheel picks one of them to pay.")}</ThemedText>
      <View style={styles.people}>
        {people.map((user) => (
          <Person
            key={user.id}
            user={user}
            isMe={user.id === meId}
            isIn={draw.includes(user.id)}
            onPress={() => setChosen(withOrWithout(draw, user.id))}
          />
        ))}
      </View>
      <Button
        icon="shuffle"
        title={t("Draw someone")}
        disabled={draw.length < 2}
        onPress={() => onDraw(draw)}
      />
    </SheetStep>
  );
}

/**
 * Keeps the order of activeMemberIds. An id without a user in the map becomes an empty array,
 * which flatMap drops: of ids a, b and c, with b unknown and c deleted, a alone is left.
 */
function usePeople(): User[] {
  const { activeMemberIds, usersById } = useChatFacts();
  return useMemo(
    () => activeMemberIds.flatMap((id) => usersById.get(id) ?? []).filter(({ deleted }) => !deleted),
    [activeMemberIds, usersById],
  );
}

interface PersonProps {
  user: User;
  isMe: boolean;
  isIn: boolean;
  onPress: () => void;
}

/**
 * Shows the first word of a name but gives a screen reader the whole: "Ana Maria" appears as
 * "Ana". An unticked pill has a border in its background colour, so ticking it leaves the border's
 * width alone.
 */
function Person({ user, isMe, isIn, onPress }: PersonProps) {
  const theme = useTheme();
  const { id, displayName, avatarBlobId } = user;
  return (
    <PressableScale
      accessibilityRole="checkbox"
      accessibilityState={{ checked: isIn }}
      accessibilityLabel={isMe ? t("You") : displayName}
      haptic="selection"
      onPress={onPress}
      style={[
        styles.person,
        isIn
          ? { backgroundColor: theme.accentSoft, borderColor: theme.accent }
          : { backgroundColor: theme.surface, borderColor: theme.surface },
      ]}
    >
      <Avatar id={id} name={displayName} avatarBlobId={avatarBlobId} size={28} />
      <ThemedText type="small">{isMe ? t("You") : displayName.split(" ", 1)[0]}</ThemedText>
      {isIn && <Icon name="checkmark-circle" size={16} color={theme.accent} />}
    </PressableScale>
  );
}

const styles = StyleSheet.create({
  people: { flexDirection: "row", flexWrap: "wrap", gap: Spacing.two },
  person: {
    alignItems: "center",
    borderRadius: Radius.pill,
    borderWidth: 1.5,
    flexDirection: "row",
    gap: Spacing.two,
    minHeight: 44,
    paddingLeft: 7,
    paddingRight: 12,
  },
});
