import { defineConfig } from "vitest/config";
import { BaseSequencer, type TestSpecification } from "vitest/node";

// Engines and rules run in plain Node; where the phone and Node differ, `x.node.ts` is taken before `x.ts`.
const nodeFirst = [".node.ts", ".ts", ".tsx", ".mjs", ".js", ".json"];

/** For what people do in the app. On a busy machine each step may take its time, and a story has many of them. */
const stories = { expect: { poll: { timeout: 30_000 } }, testTimeout: 600_000, hookTimeout: 600_000 };

/** Files begin by their size as long as nobody knows their times, and the one that takes longest is small. */
class TourFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const isTour = ({ moduleId }: TestSpecification) => moduleId.endsWith("/tour.test.ts");
    const sorted = await super.sort(files);
    return [...sorted.filter(isTour), ...sorted.filter((file) => !isTour(file))];
  }
}

export default defineConfig({
  resolve: { extensions: nodeFirst },
  test: {
    // On a busy machine everything takes long. Only what fails costs this time.
    testTimeout: 30_000,
    sequence: { sequencer: TourFirst },
    expect: { poll: { timeout: 10_000 } },
    projects: [
      { extends: true, test: { name: "node", include: ["src/**/*.test.ts", "service/**/*.test.ts"] } },
      {
        extends: true,
        test: {
          name: "phone",
          include: ["phone/**/*.test.ts"],
          globalSetup: "phone/testing/setup.mjs",
          setupFiles: "phone/testing/tellFailures.ts",
          ...stories,
        },
      },
      {
        extends: true,
        test: {
          name: "browser",
          include: ["e2e/**/*.test.ts"],
          globalSetup: "e2e/testing/setup.mjs",
          setupFiles: "e2e/testing/tellFailures.ts",
          ...stories,
          fileParallelism: false,
        },
      },
    ],
  },
});
