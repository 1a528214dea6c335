/**
 * What runs at every start, also when the system wakes the app without a screen. Each stage relies on the ones
 * before it, so they are loaded one by one: static imports would all load first, in an order of their own.
 */
const STAGES = [
  globals,
  mediaGlobals,
  crashReporting,
  language,
  backgroundLocation,
  notificationsAndCalls,
  router,
];

export function startUp() {
  for (const run of STAGES) run();
}

/** The phone's engine lacks some of what a browser has, and a generator for ids and keys. */
function globals() {
  require("expo");
  const { setRandomBytes }: typeof import("../model/ids") = require("../model/ids");
  const { randomBytes }: typeof import("../platform/random") = require("../platform/random");
  setRandomBytes(randomBytes);
}

/** Before any code of a call's media room. */
function mediaGlobals() {}

/** Fixes which account this process works for, and catches what fails from here on. */
function crashReporting() {
  const { installCrashReporting }: typeof import("./crashReports") = require("./crashReports");
  installCrashReporting();
}

/** Opens the account's database, where the language is kept. */
function language() {
  require("./language");
  const { db }: typeof import("../db/connection") = require("../db/connection");
  const { readConsentFrom }: typeof import("./crashReports") = require("./crashReports");
  readConsentFrom(db);
}

/** Defines the task that the system wakes the app for. */
function backgroundLocation() {}

/** Defines their tasks too. */
function notificationsAndCalls() {}

function router() {
  require("expo-router/entry");
}
