import { t } from "../foundation/i18n";
import { Screen } from "../ui/Screen";
import { DeadEnd } from "./DeadEnd";

/** Stands in for a screen still to be built. Nothing in the app leads there, but a link of a newer one may. */
export function NotHereYet() {
  return (
    <Screen header>
      <DeadEnd title={t("Not here yet")} text={t("This version of Tolvex cannot open it.")} />
    </Screen>
  );
}
