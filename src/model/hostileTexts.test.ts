import { expect, test } from "vitest";
import { linkWithoutMarkers, parseFormatting, stripFormatting } from "./formatting";
import { filterCandidates, mentionQueryAt, pruneMentions, splitMentions, splitRich } from "./mentions";

const MEGABYTE = 1_000_000;

// Repeated, each of these tempts a careless search to start over at every unit.
const MARKERS = [
  "*",
  "`",
  "*a",
  "*a* ",
  " *a",
  " *_~a",
  "*_~`",
  "||a",
  "||a|| ",
  "``` \n",
  "```x",
  "```x```",
];
const LINES = [" ", "\n", "> a\n", "(", "["];
const MENTIONS = ["@", " @", "@a ", "@@ "];
const LINKS = ["http://", "www.a)", "www.a(b) ", "www.abc ", "www.abc @a "];

const names = ["a", "@ @a", "@".repeat(500), "@ ".repeat(500), "@".repeat(MEGABYTE / 4)];
const mentions = names.map((name) => ({ userId: name, name }));

const READERS: Record<string, (text: string) => unknown> = {
  parseFormatting: (text) => parseFormatting(text),
  stripFormatting: (text) => stripFormatting(text, names),
  linkWithoutMarkers,
  splitMentions: (text) => splitMentions(text, mentions),
  splitRich: (text) => splitRich(text, mentions),
  pruneMentions: (text) => pruneMentions(text, mentions),
  mentionQueryAt: (text) => mentionQueryAt(text, text.length),
  filterCandidates: (text) => filterCandidates([{ userId: "", name: text, username: "" }], text),
};

test.each(Object.entries(READERS))(
  "%s reads a megabyte of anything within a second",
  (_name, read) => {
    const slow = [...MARKERS, ...LINES, ...MENTIONS, ...LINKS].filter((piece) => {
      // The last unit keeps the text from ending in the piece: only then does a search have to give up.
      const text = `${piece.repeat(MEGABYTE / piece.length)}x`;
      const before = process.threadCpuUsage();
      read(text);
      return process.threadCpuUsage(before).user >= 1_000_000;
    });
    expect(slow).toEqual([]);
  },
  120_000,
);
