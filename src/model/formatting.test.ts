/*
 * Fixes how typed markers turn into blocks and runs, and what previews keep of them. The helper
 * read writes parsed blocks as short strings, so that one row shows block type, list mark and
 * nested styles together.
 */
import { describe, expect, test } from "vitest";
import { linkWithoutMarkers, parseFormatting, stripFormatting, type TextRange } from "./formatting";

/** One line a block: its type, then its runs, styled ones as "bold(…)". */
function read(text: string, locked?: TextRange[]) {
  // An undefined locked lets parseFormatting use its own default, the links of the text.
  return parseFormatting(text, locked).map(({ type, prefix = "", runs }) => {
    // Styles are wrapped in the order in which they were added, so the outermost marker ends up
    // innermost: the b in "*a _b" shows as italic(bold(b )). A spoiler carries its number, as in
    // spoiler0.
    const shown = runs.map(({ start, end, ...styles }) =>
      Object.entries(styles).reduce(
        (inner, [style, value]) => `${style}${value === true ? "" : value}(${inner})`,
        text.slice(start, end),
      ),
    );
    return `${type} ${prefix}${shown.join("")}`;
  });
}

describe("inline markers", () => {
  // A marker closes at the first fitting place: "*a**" leaves a star over, while "*a*b" stays
  // plain because a letter follows.
  test.each([
    ["*bold* text", "bold(bold) text"],
    ["**bold** ~~x~~ 2*3*4 x_y_z", "**bold** ~~x~~ 2*3*4 x_y_z"],
    ["*a**", "bold(a)*"],
    ["*a *b* c*", "bold(a *b) c*"],
    ["*a*b", "*a*b"],
    ["(*bold*)", "(bold(bold))"],
    ["*a _b ~c~ d_ e*", "bold(a )italic(bold(b ))strike(italic(bold(c)))italic(bold( d))bold( e)"],
    ["*a _b* c_", "bold(a _b) c_"],
    ["||a|| ||b *c*||", "spoiler0(a) spoiler1(b )bold(spoiler1(c))"],
    ["||spoil *b* ||", "||spoil bold(b) ||"],
    ["`code *x*`", "code(code *x*)"],
    ["```x```", "code(x)"],
    ["*é*, *😀*😀, *é*é", "bold(é), bold(😀)😀, *é*é"],
    ["see https://a.b/c_d_e_ *bold*", "see https://a.b/c_d_e_ bold(bold)"],
    ["*https://a.b*", "bold(https://a.b)"],
    ["hi @_bob_ there", "hi @italic(bob) there"],
  ])("%s", (text, shown) => {
    expect(read(text)).toEqual([`text ${shown}`]);
  });

  test("stay as typed where the caller locks the text", () => {
    expect(read("hi @_bob_", [{ start: 3, end: 9 }])).toEqual(["text hi @_bob_"]);
  });
});

describe("blocks", () => {
  // Code must hold more than blanks. In the row of four fences the second one is therefore
  // content, and the third closes the block.
  test.each([
    ["", ["text "]],
    ["a\n*b\nc*", ["text a\n*b\nc*"]],
    ["hi\n```\ncode\n```\nbye", ["text hi", "code code(code)", "text bye"]],
    ["```js\ncode\n```", ["code code(js\ncode)"]],
    ["```\ncode```tail", ["text ```\ncode```tail"]],
    ["a ``` b\nc ``` d", ["text a ", "code code( b\nc )", "text  d"]],
    ["```\na\n```> b\n> c", ["code code(a)", "text > b", "quote c"]],
    ["```\n \n```\n```\nx\n```", ["code code( \n```)", "text x\n```"]],
    ["> quote\n> more\ntext", ["quote quote\nmore", "text text"]],
    ["> a\n\n> b\n>q\n>  c", ["quote a", "text ", "quote b", "text >q\n>  c"]],
    ["- item\n1. one\n1234. x", ["bullet - item", "numbered 1. one", "text 1234. x"]],
    ["* x *\n  - item", ["bullet * x *", "text   - item"]],
  ])("%j", (text, blocks) => {
    expect(read(text)).toEqual(blocks);
  });
});

// Each spoiler shows once: "||a *b* c||" makes three runs, and the second and third add nothing.
test.each([
  ["*bold* text", "bold text"],
  ["||a *b* c|| ||d||", "(spoiler) (spoiler)"],
  ["hi\n```\ncode\n```\nbye", "hi\ncode\nbye"],
  ["a ``` b\nc ``` d", "a \n b\nc \n d"],
  ["> quote\n- *item*", "quote\n- item"],
  ["", ""],
])("previews show %j as %j", (text, plain) => {
  expect(stripFormatting(text)).toBe(plain);
});

test("previews keep a name that looks like formatting", () => {
  // Both places where the name occurs are kept. The empty literal must change nothing, as a range
  // without length locks no position.
  expect(stripFormatting("_hi_ @_bob_ and @_bob_", ["@_bob_", ""])).toBe("hi @_bob_ and @_bob_");
});

test("markers behind a link are not part of it", () => {
  expect(linkWithoutMarkers("https://a.b/c_d*_")).toBe("https://a.b/c_d");
});
