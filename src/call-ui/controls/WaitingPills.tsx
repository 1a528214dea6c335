/*
 * Shows a pill for each person waiting to join through a call link, with one button to let them in
 * and one to refuse. The decision goes to the caller together with the person, and the pill stays
 * until the list passed in no longer has them. The pills scroll within a limited share of the
 * window.
 */
import { use } from "react";
import { ScrollView, StyleSheet, useWindowDimensions } from "react-native";
import { t } from "../../foundation/i18n";
import type { CallLinkWaiter } from "../../model/calls";
import { Icon } from "../../ui/Icon";
import { PressableScale } from "../../ui/PressableScale";
import { TapPause } from "../../ui/TapPause";
import { SidewaysContext } from "../frame/sideways";
import { ActionWord, Pill, PillRow, PillText } from "./Pill";
import type { LinkWaiting } from "./useLinkWaiting";

interface WaitingPillsProps {
  people: readonly CallLinkWaiter[];
  /**
   * Gets the whole person and not just an id, then true to admit or false to refuse.
   */
  onDecide: LinkWaiting["decide"];
}

/** Of the window's height. However many wait, the controls below or beside them stay in sight. */
const MOST_ABOVE = 0.17;
const MOST_BESIDE = 0.42;

/** Those at the door of one's own call link. */
export function WaitingPills({ people, onDecide }: WaitingPillsProps) {
  const isSideways = use(SidewaysContext);
  // In a window 800 high that makes 136; sideways, with a height of 400, it makes 168.
  const maxHeight = useWindowDimensions().height * (isSideways ? MOST_BESIDE : MOST_ABOVE);
  // Comes after the hooks, which have to run even when nobody waits.
  if (people.length === 0) return null;
  return (
    <ScrollView style={[styles.door, { maxHeight }, isSideways && styles.narrow]}>
      <PillRow>
        {people.map((person) => (
          <WaitingPill key={person.userId} person={person} onDecide={(admit) => onDecide(person, admit)} />
        ))}
      </PillRow>
      <TapPause comesAlone order={people.map(({ userId }) => userId).join()} />
    </ScrollView>
  );
}

/**
 * Knows only yes or no; the list above adds whose answer it is.
 */
function WaitingPill({ person, onDecide }: { person: CallLinkWaiter; onDecide: (admit: boolean) => void }) {
  // Guests are marked as such in the text, so that whoever decides can tell them apart by more
  // than a name.
  const { name, guest } = person;
  return (
    <Pill>
      <PillText>
        {guest ? t("{name} (guest) wants to join", { name }) : t("{name} wants to join", { name })}
      </PillText>
      <PressableScale
        accessibilityRole="button"
        accessibilityLabel={t("Let {name} in", { name })}
        haptic="selection"
        hitSlop={8}
        onPress={() => onDecide(true)}
      >
        <ActionWord>{t("Let in")}</ActionWord>
      </PressableScale>
      <PressableScale
        accessibilityRole="button"
        accessibilityLabel={t("Do not let {name} in", { name })}
        haptic="selection"
        hitSlop={8}
        onPress={() => onDecide(false)}
      >
        <Icon name="close" size={18} color="#FFFFFF" />
      </PressableScale>
    </Pill>
  );
}

/**
 * A scroll view grows to fill its parent by default; without the zero here, a single pill would
 * claim the full height allowed. The narrow width comes later in the style list and so replaces
 * the 100%.
 */
const styles = StyleSheet.create({
  door: { alignSelf: "center", flexGrow: 0, maxWidth: "100%" },
  narrow: { maxWidth: 280 },
});
