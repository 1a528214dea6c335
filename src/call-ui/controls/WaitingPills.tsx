import { t } from "../../foundation/i18n";
import type { CallLinkWaiter } from "../../model/calls";
import { Icon } from "../../ui/Icon";
import { PressableScale } from "../../ui/PressableScale";
import { ActionWord, Pill, PillRow, PillText } from "./Pill";
import type { LinkWaiting } from "./useLinkWaiting";

interface WaitingPillsProps {
  people: readonly CallLinkWaiter[];
  onDecide: LinkWaiting["decide"];
}

/** Those at the door of one's own call link. */
export function WaitingPills({ people, onDecide }: WaitingPillsProps) {
  if (people.length === 0) return null;
  return (
    <PillRow>
      {people.map((person) => (
        <WaitingPill key={person.userId} person={person} onDecide={(admit) => onDecide(person, admit)} />
      ))}
    </PillRow>
  );
}

function WaitingPill({ person, onDecide }: { person: CallLinkWaiter; onDecide: (admit: boolean) => void }) {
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
