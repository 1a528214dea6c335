/*
 * Checks the pure rules for call audio: which route is heard, when the sound moves by itself, and
 * how long a fresh choice is shown. States are mostly built with routeState, so the cases for
 * followRoute rest on its defaults as well.
 */
import { expect, test } from "vitest";
import {
  type AudioRoute,
  followRoute,
  isSpeakerToggle,
  routeState,
  routeWhileSwitching,
} from "./audioRoutes";

const PHONE = ["earpiece", "speaker"];

// The columns are the outputs offered, the choice, video or not, then the expected route and
// choices. Choices come in a fixed order whatever the input's, and a headset removes the earpiece
// from them.
test.each<[string[], AudioRoute | null, boolean, AudioRoute, AudioRoute[]]>([
  [[], null, false, "earpiece", []],
  [[], null, true, "speaker", []],
  [PHONE, null, false, "earpiece", ["earpiece", "speaker"]],
  [["speaker", "bluetooth", "earpiece"], null, false, "bluetooth", ["earpiece", "speaker", "bluetooth"]],
  [["earpiece", "speaker", "headset"], null, false, "headset", ["speaker", "headset"]],
  [PHONE, "speaker", false, "speaker", ["earpiece", "speaker"]],
  [PHONE, "bluetooth", false, "earpiece", ["earpiece", "speaker"]], // it is gone
])("of %j, with %s chosen (video: %s), %s is heard", (outputs, chosen, isVideo, route, choices) => {
  expect(routeState(outputs, chosen, isVideo)).toEqual({ route, choices });
});

test("the sound follows a device that comes, and finds another way when it goes", () => {
  const phone = routeState(PHONE, "speaker", false);
  const both = routeState([...PHONE, "bluetooth"], "speaker", false);
  expect(followRoute(phone, both, false)).toBe("bluetooth");
  expect(followRoute(both, both, false)).toBeNull(); // it was there before, and the person wants the speaker

  // When Bluetooth goes, a voice call falls back to the earpiece, which routeState has picked
  // already, so there is nothing to switch. With video the fallback is the speaker, which differs
  // from the earpiece and is returned.
  const onBluetooth = routeState([...PHONE, "bluetooth"], "bluetooth", false);
  expect(followRoute(onBluetooth, routeState(PHONE, "bluetooth", false), false)).toBeNull(); // already at the ear
  expect(followRoute(onBluetooth, { route: "earpiece", choices: phone.choices }, true)).toBe("speaker");
  // A lone speaker leaves nothing to toggle to, and Bluetooth calls for the list.
  expect([phone, both, { route: null, choices: ["speaker" as const] }].map(isSpeakerToggle)).toEqual([
    true,
    false,
    false,
  ]);
});

test("what was chosen shows for three seconds, whatever the phone says", () => {
  // The end is exclusive: at 2999 the choice still shows, at 3000 the phone's own answer does.
  const hold = { route: "bluetooth" as const, until: 3000 };
  expect([0, 2999, 3000].map((now) => routeWhileSwitching("earpiece", hold, now))).toEqual([
    "bluetooth",
    "bluetooth",
    "earpiece",
  ]);
  expect(routeWhileSwitching("earpiece", null, 0)).toBe("earpiece");
});
