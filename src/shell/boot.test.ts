/*
 * Checks bootStage as a table of cases. Each row gives only what differs from a signed-in app with
 * everything ready, and the stage that must follow.
 */
import { expect, test } from "vitest";
import { type BootState, bootStage } from "./boot";

const signedIn: BootState = {
  isDatabaseOpen: true,
  auth: "signedIn",
  areFontsReady: true,
  hasEngineStarted: true,
};

test.each<[string, Partial<BootState>, ReturnType<typeof bootStage>]>([
  ["signed in with a running engine", {}, "ready"],
  ["signed in before the engine started", { hasEngineStarted: false }, "waiting"],
  ["signed out, without any engine", { auth: "signedOut", hasEngineStarted: false }, "ready"],
  ["before the account was read", { auth: "loading" }, "waiting"],
  ["before the fonts have settled", { areFontsReady: false }, "waiting"],
  ["without a database, whatever else", { isDatabaseOpen: false, auth: "loading" }, "databaseProblem"],
])("%s", (_name, difference, stage) => {
  // The difference is spread last, so it wins over the ready state.
  expect(bootStage({ ...signedIn, ...difference })).toBe(stage);
});
