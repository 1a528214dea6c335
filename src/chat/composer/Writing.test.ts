/*
 * Tests the composer's text with spies as its listeners, so each test sees both the state and who
 * was told of it. They cover drafts set aside by an edit, mentions that go and come back, the
 * limits on what goes out, and the typing signal.
 */
import { expect, test, vi } from "vitest";
import { LIMITS } from "../../model/limits";
import { Writing, type WrittenText } from "./Writing";

const ANN = { userId: "ann", name: "Ann" };

function write(draft: WrittenText = { text: "", mentions: [] }) {
  const listeners = { onChangeDraft: vi.fn(), onChangeEdit: vi.fn(), onTyping: vi.fn() };
  return { writing: new Writing(draft, listeners), ...listeners };
}

test("editing a message leaves the draft alone, and brings it back", () => {
  const draft = { text: "For @Ann", mentions: [ANN] };
  const { writing, onChangeDraft, onChangeEdit } = write(draft);
  writing.edit({ text: "first", mentions: [] });
  // A second edit must not overwrite what the first one set aside, or "first" would come back as
  // the draft.
  writing.edit({ text: "second", mentions: [] });
  writing.type("second!");
  expect(onChangeEdit).toHaveBeenLastCalledWith({ text: "second!", mentions: [] });
  // The edit is still open here, so the emptied text goes to `onChangeEdit` and the draft's
  // listener stays silent.
  writing.clear();
  expect(onChangeDraft).not.toHaveBeenCalled();
  writing.edit(null);
  expect(writing.state.getState()).toMatchObject({ ...draft, selection: { start: 8, end: 8 } });
  expect(onChangeDraft.mock.calls).toEqual([[draft]]);
});

test("follows a draft that changes elsewhere, behind an edit too", () => {
  const { writing, onChangeDraft } = write({ text: "Sent from here", mentions: [] });
  writing.follow({ text: "", mentions: [] });
  expect(writing.outgoing()).toBeNull();
  writing.type(" ");
  writing.follow({ text: "", mentions: [] }); // blanks are not kept
  expect(writing.state.getState().text).toBe(" ");

  writing.edit({ text: "old", mentions: [] });
  // Only the text set aside is replaced; the field keeps "old" until the edit ends.
  writing.follow({ text: "For @Ann", mentions: [ANN] });
  expect(writing.outgoing()?.text).toBe("old");
  writing.edit(null);
  expect(onChangeDraft).toHaveBeenLastCalledWith({ text: "For @Ann", mentions: [ANN] });
});

test("a mention takes the place of what was typed for it, and goes and comes back with its name", () => {
  const { writing, onChangeDraft } = write();
  writing.type("Hi @a, all");
  writing.select({ start: 5, end: 5 });
  writing.pickMention(ANN);
  expect(writing.state.getState()).toMatchObject({
    text: "Hi @Ann , all",
    mentions: [ANN],
    placedSelection: { start: 8, end: 8 },
  });
  // The broken name loses its mention, which is remembered under the full text it went from.
  // Typing exactly that text again restores it.
  writing.type("Hi @An , all");
  expect(onChangeDraft).toHaveBeenLastCalledWith({ text: "Hi @An , all", mentions: [] });
  writing.type("Hi @Ann , all"); // undone
  expect(onChangeDraft).toHaveBeenLastCalledWith({ text: "Hi @Ann , all", mentions: [ANN] });

  const otherAnn = { ...ANN, userId: "ann2" };
  writing.type("Hi @");
  writing.select({ start: 4, end: 4 });
  writing.pickMention(otherAnn);
  // The first Ann is remembered under this very text, but one remembered mention doesn't outnumber
  // the one still in place, so the later pick wins.
  writing.type("Hi @Ann , all");
  expect(onChangeDraft).toHaveBeenLastCalledWith({ text: "Hi @Ann , all", mentions: [otherAnn] });
});

test("sends no more people than a message may hold, and no text that is too long", () => {
  // The full stop keeps one name from being the start of another, as N1 would be of N10. There is
  // one person more than allowed, and the last is cut.
  const people = Array.from({ length: LIMITS.MAX_MENTIONS + 1 }, (_, index) => ({
    userId: `${index}`,
    name: `N${index}.`,
  }));
  const names = people.map(({ name }) => `@${name}`).join(" ");
  // The blanks around it are trimmed before measuring, so the text is exactly as long as allowed.
  const { writing } = write({ text: `  ${names.padEnd(LIMITS.MAX_TEXT_CHARS, "x")}  `, mentions: people });
  expect(writing.outgoing()?.text).toHaveLength(LIMITS.MAX_TEXT_CHARS);
  expect(writing.outgoing()?.mentions).toEqual(people.slice(0, LIMITS.MAX_MENTIONS));
  writing.type(names.padEnd(LIMITS.MAX_TEXT_CHARS + 1, "x"));
  expect(writing.outgoing()).toBeNull();
  writing.type(" \n ");
  expect(writing.outgoing()).toBeNull();
});

test("tells of every letter typed, and once of a text taken back", () => {
  const { writing, onTyping } = write();
  // The first blank tells nothing, as no typing came before it. The second one takes "ab" back and
  // tells false, and the empty text after it is silent again.
  for (const text of [" ", "a", "ab", " ", ""]) writing.type(text);
  expect(onTyping.mock.calls).toEqual([[true], [true], [false]]);
});
