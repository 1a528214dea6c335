import { projectNode, run } from "./toolchain.mjs";

/** Types for phone, browser and Node, lint, and the texts' translations. Tells all faults, not only the first. */
export async function check() {
  const checks = {
    "types of the phone build": ["node_modules/typescript/bin/tsc", "-p", "tsconfig.json"],
    "types of the browser build": ["node_modules/typescript/bin/tsc", "-p", "tsconfig.web.json"],
    "types of service and tests": ["node_modules/typescript/bin/tsc", "-p", "tsconfig.node.json"],
    lint: ["node_modules/@biomejs/biome/bin/biome", "check", "--error-on-warnings"],
    translations: ["scripts/texts.ts"],
  };
  await all(
    Object.entries(checks).map(([title, args]) => [title, () => run(projectNode(), args, { quiet: true })]),
  );
}

/** Runs the steps side by side, tells how each went, and fails when one did. */
export async function all(steps) {
  const outcomes = await Promise.allSettled(
    steps.map(async ([title, work]) => {
      const startedAt = Date.now();
      const seconds = () => `${((Date.now() - startedAt) / 1000).toFixed(1)} s`;
      try {
        await work();
        console.log(`✓ ${title} (${seconds()})`);
      } catch (error) {
        console.log(`✗ ${title} (${seconds()})\n${error.message}\n`);
        throw error;
      }
    }),
  );
  if (outcomes.some(({ status }) => status === "rejected")) throw new Error("Not everything is in order.");
}
