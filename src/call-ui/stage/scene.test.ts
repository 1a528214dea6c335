/*
 * Checks who is drawn where in a call, with each case written as a line of words. `someone` turns
 * a text such as "ben:c" into a person, `look` builds the tiles and runs `sceneOf` on them, and
 * `inWords` turns the scene back into text. The tracks are plain strings, so the expected line
 * names the very track that `trackOf` picks.
 */
import { expect, test } from "vitest";
import type { CallState } from "../../model/callState";
import type { RoomPerson } from "./roomPeople";
import { callTiles, type Scene, sceneOf, trackOf } from "./scene";

const ME = "me";
const NOTHING_CHOSEN = { layout: null, pinnedId: null, isSwapped: false };

/** "ben" is there, "ben:c" has the camera on, "ben:s" shares a screen, "ben:cs" both. */
function someone(text: string) {
  const [id, pictures = ""] = text.split(":") as [string, string?];
  const track = (kind: string) => (pictures.includes(kind) ? `${id}'s ${kind}` : null);
  return { id, camera: track("c"), screen: track("s") } as unknown as RoomPerson;
}

interface Facts {
  isVideo?: boolean;
  isGroup?: boolean;
  speakerId?: string;
  choices?: Partial<typeof NOTHING_CHOSEN> | { layout: "grid" | "speaker" } | { pinnedId: string };
  ringing?: string[];
}

function look(people: string, { choices, ringing = [], ...facts }: Facts = {}): string {
  // With `participants` empty, the only tiles without a person come from `ringing`.
  const call = { participants: [], ringing } as unknown as CallState;
  // `facts` is spread last and replaces the defaults above it. The choices are merged field by
  // field, so a case names only those it changes.
  const scene = sceneOf({
    tiles: callTiles(people.split(" ").map(someone), call),
    meId: ME,
    isVideo: true,
    isGroup: false,
    speakerId: null,
    choices: { ...NOTHING_CHOSEN, ...choices },
    ...facts,
  });
  return inWords(scene);
}

function inWords({ body, backdrop, inset }: Scene): string {
  // Without a track it names the face instead. A null picture stays null, so that its part drops
  // out of the line.
  const picture = (one: typeof inset) => one && (trackOf(one) ?? `${one.of.userId}'s face`);
  const ids = (tiles: { userId: string }[]) => tiles.map(({ userId }) => userId).join(" ");
  // Gives false or null where there is no body, as when a picture fills the window, and the filter
  // below removes it.
  const middle =
    (body?.kind === "hero" && `face of ${body.tile.userId}`) ||
    (body?.kind === "grid" && `grid ${ids(body.cells)}`) ||
    (body?.kind === "speaker" && `${picture(body.stage)}, beside it ${ids(body.strip)}`);
  return [backdrop && `behind ${picture(backdrop)}`, middle, inset && `window ${picture(inset)}`]
    .filter(Boolean)
    .join("; ");
}

// In the last case the swap is chosen but one's own camera is off: there is nothing to put behind,
// so the choice has no effect and Ben's camera stays large. In the case before it Ben has no
// camera, and his face goes into the window.
test.each<[string, string, Facts?]>([
  ["me:c", "behind me's c"],
  ["me", "grid me", { isGroup: true }],
  ["me:c", "face of ben; window me's c", { ringing: ["ben"] }],
  ["me:c ben:c", "behind ben's c; window me's c"],
  ["me:c ben:cs", "behind ben's s; window me's c"],
  ["me:c ben:c", "behind me's c; window ben's c", { choices: { isSwapped: true } }],
  ["me:c ben", "behind me's c; window ben's face", { choices: { isSwapped: true } }],
  ["me ben:c", "behind ben's c", { choices: { isSwapped: true } }],
])("with one other person or none, %s is drawn as: %s", (people, scene, facts) => {
  expect(look(people, facts)).toBe(scene);
});

// Three connected people turn a video call to the speaker layout by default; the first case has
// two and one ringing, so it stays a grid. With nobody pinned or speaking, the stage goes to the
// first of the others with a camera on, as to Cleo in the third case. A shared screen overrides a
// chosen grid, and its owner stays in the strip too. One's own tile ends the strip only while
// there is no own camera picture for the small window.
test.each<[string, string, Facts?]>([
  ["me:c ben:c", "grid ben cleo me", { ringing: ["cleo"] }], // two are there, one is to come
  ["me:c ben:c cleo:c", "ben's c, beside it cleo; window me's c"],
  ["me ben cleo:c", "cleo's c, beside it ben me"],
  ["me ben cleo", "grid ben cleo me", { isVideo: false }],
  ["me:c ben:c cleo:c", "grid ben cleo me", { choices: { layout: "grid" } }],
  ["me ben:c cleo", "cleo's face, beside it ben me", { speakerId: "cleo" }],
  ["me ben:c cleo", "ben's c, beside it cleo me", { speakerId: "cleo", choices: { pinnedId: "ben" } }],
  ["me ben cleo:c", "cleo's c, beside it ben me", { choices: { pinnedId: "dan" } }], // who has left
  ["me ben:s cleo:c", "ben's s, beside it ben cleo me", { choices: { layout: "grid" } }],
])("with several others, %s is drawn as: %s", (people, scene, facts) => {
  expect(look(people, facts)).toBe(scene);
});
