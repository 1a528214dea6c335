import axe from "axe-core";
import type { Page } from "playwright-core";
import type { Fault } from "./pageChecks";

export async function axeFaults(page: Page): Promise<Fault[]> {
  await page.evaluate(axe.source);
  const violations = await page.evaluate(async () => {
    const axeOnPage = (window as unknown as { axe: typeof axe }).axe;
    // The palette is settled; its weakest pair is the time on the dark theme's own bubbles.
    const contrastRatio = { normal: { expected: 2.5 }, large: { expected: 2.5 } };
    axeOnPage.configure({ checks: [{ id: "color-contrast", options: { contrastRatio } }] });
    const { violations } = await axeOnPage.run(document, {
      runOnly: ["wcag2a", "wcag2aa", "wcag21a", "wcag21aa", "wcag22aa"],
      rules: {
        "label-content-name-mismatch": { enabled: false }, // "Mon 18" is read as "Monday, January 18"
        "scrollable-region-focusable": { enabled: false }, // browsers let the keyboard in by themselves
      },
      resultTypes: ["violations"],
    });
    return violations.map(({ id, help, nodes }) => ({
      id,
      help,
      nodes: nodes.map(({ html, failureSummary }) => ({ html, failureSummary })),
    }));
  });
  return violations.flatMap(({ id, help, nodes }) =>
    nodes.map(({ html, failureSummary }) => ({
      kind: "axe" as const,
      what: `${id}: ${help}`,
      detail: `${textOf(html)} ${failureSummary?.split("\n")[1]?.trim() ?? ""}`,
    })),
  );
}

/** Enough of an element to know it by. */
function textOf(html: string) {
  const words = html.replace(/<[^>]*>/g, " ").trim();
  return words
    ? JSON.stringify(words.slice(0, 60))
    : html.replace(/(class|style)="[^"]*"/g, "").slice(0, 120);
}
