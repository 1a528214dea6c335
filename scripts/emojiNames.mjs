// node scripts/emojiNames.mjs: writes the Spanish names of all emoji, with the words they are found by, from Unicode's
// own. Needed after an update of the emoji keyboard only, and then once: npm install --no-save emojibase-data@17.0.0
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { root } from "./toolchain.mjs";

const read = (path) => JSON.parse(readFileSync(join(root, path), "utf8"));
const untoned = (emoji) => emoji.replaceAll("\uFE0F", "");

const known = new Map(
  read("node_modules/emojibase-data/es/compact.json").map((entry) => [untoned(entry.unicode), entry]),
);
const keyboard = read("node_modules/rn-emoji-keyboard/src/assets/emojis.json").flatMap(({ data }) => data);
const names = Object.fromEntries(
  keyboard.map(({ emoji }) => {
    const { label, tags = [] } = known.get(untoned(emoji));
    return [untoned(emoji), [label, ...tags].join("|")];
  }),
);
writeFileSync(join(root, "src/ui/emoji/spanishNames.json"), `${JSON.stringify(names, null, 2)}\n`);
