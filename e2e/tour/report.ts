import { englishFor, lookName } from "./looks";
import type { Fault } from "./pageChecks";
import type { Visit } from "./tour";

const TITLES: Record<Fault["kind"], string> = {
  failed: "Not reached",
  cut: "Cut text",
  overlap: "Overlapping texts",
  "no name": "Control without a name",
  small: "Target under 44 points",
  axe: "Found by axe",
};

/** Every fault once, with the looks in which it was seen. Empty when there is none. */
export function report(visits: Visit[]): string {
  const screens = Map.groupBy(visits, ({ screen }) => screen.name);
  return [...screens].flatMap(([name, those]) => reportOf(name, those)).join("\n");
}

function reportOf(name: string, visits: Visit[]): string[] {
  const seen = visits.flatMap(({ look, faults }) =>
    faults.map((fault) => ({ ...fault, look, text: englishFor(look.language, fault.what) ?? fault.what })),
  );
  const lines = [...Map.groupBy(seen, ({ kind, text }) => `${TITLES[kind]}: ${text}`)].map(
    ([title, those]) => {
      const looks = [...new Set(those.map(({ look }) => lookName(look)))];
      const where = looks.length === visits.length ? "always" : listed(looks);
      return `  ${title}\n      ${those[0].detail} (${where})`;
    },
  );
  return lines.length > 0 ? [name, ...lines] : [];
}

function listed(looks: string[]): string {
  const [first, ...others] = looks;
  return others.length > 0 ? `${first}, and ${others.length} more` : first;
}
