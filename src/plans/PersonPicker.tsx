/*
 * Shows people as a strip of chips, each with an avatar and a first name, from which one can be
 * chosen. The strip works on ids alone, so each id is turned back into its person when a label or
 * a chip is drawn. The choice itself is kept by the caller.
 */
import { StyleSheet } from "react-native";
import type { User } from "../db/peopleQueries";
import { t } from "../foundation/i18n";
import { Avatar } from "../ui/Avatar";
import { ChoiceStrip } from "../ui/ChoiceStrip";
import { ThemedText } from "../ui/Text";
import { Fonts, useTheme } from "../ui/theme";
import { firstName } from "./usePlanPeople";

interface PersonPickerProps {
  people: readonly User[];
  /** Null for nobody yet. */
  value: string | null;
  onChange: (userId: string) => void;
  meId: string;
}

export function PersonPicker({ people, value, onChange, meId }: PersonPickerProps) {
  const theme = useTheme();
  // The `!` rests on the strip asking only about ids it was given, and those are taken from this
  // same `people`.
  const personOf = (userId: string) => people.find(({ id }) => id === userId)!;
  return (
    <ChoiceStrip
      values={people.map(({ id }) => id)}
      {...{ value, onChange }}
      labelOf={(id) => (id === meId ? t("You") : personOf(id).displayName)}
      draw={(id, isChosen) => {
        const { displayName, avatarBlobId } = personOf(id);
        return (
          <>
            <Avatar id={id} name={displayName} size={26} avatarBlobId={avatarBlobId} />
            <ThemedText numberOfLines={1} style={[styles.name, isChosen && { color: theme.accent }]}>
              {id === meId ? t("You") : firstName(personOf(id))}
            </ThemedText>
          </>
        );
      }}
    />
  );
}

const styles = StyleSheet.create({ name: { fontFamily: Fonts.medium, fontSize: 15, maxWidth: 110 } });
