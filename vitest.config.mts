import { defineConfig } from "vitest/config";

// Engines and rules run in plain Node; where the phone and Node differ, `x.node.ts` is taken before `x.ts`.
const nodeFirst = [".node.ts", ".ts", ".tsx", ".mjs", ".js", ".json"];

export default defineConfig({
  resolve: { extensions: nodeFirst },
  test: {
    // On a busy machine everything takes long. Only what fails costs this time.
    testTimeout: 30_000,
    expect: { poll: { timeout: 10_000 } },
    projects: [
      { extends: true, test: { name: "node", include: ["src/**/*.test.ts", "service/**/*.test.ts"] } },
      {
        extends: true,
        test: {
          name: "phone",
          include: ["phone/**/*.test.ts"],
          globalSetup: "phone/testing/setup.mjs",
          testTimeout: 120_000,
          hookTimeout: 120_000,
        },
      },
      {
        extends: true,
        test: {
          name: "browser",
          include: ["e2e/**/*.test.ts"],
          globalSetup: "e2e/testing/setup.mjs",
          testTimeout: 120_000,
          hookTimeout: 120_000,
          fileParallelism: false,
        },
      },
    ],
  },
});
