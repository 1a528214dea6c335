/*
 * Times three pieces of the model that need no database: checking a server frame, reading
 * formatted texts and settling expenses. Each reports its best run. No goal or limit is given, so
 * the figures inform but can't be missed.
 */
import { parseFormatting } from "../src/model/formatting";
import { uuidv7 } from "../src/model/ids";
import { balancesOf, settleUp, splitByShares } from "../src/model/money";
import { ServerFrame } from "../src/model/serverFrames";
import { best, report } from "./report";

const TIME = new Date().toISOString();

export function main() {
  snapshot();
  formattedTexts();
  expenses();
}

function snapshot() {
  const users = Array.from({ length: 7500 }, (_, index) => ({
    id: uuidv7(),
    username: `person_${index}`,
    displayName: `Person ${index}`,
    avatarBlobId: uuidv7(),
    locationSharing: false,
    createdAt: TIME,
    bio: "Coffee, mountains, and long trains.",
  }));
  // A copy with three more fields, so the first entry in users stays as it is.
  const me = { ...users[0], isAdmin: false, pushPreviews: true, sendReadReceipts: true };
  const frame = { type: "snapshot", me, users, conversations: [], locations: [], serverTime: TIME };
  const text = JSON.stringify(frame);
  // The check gets the finished object and the floor parses the text, so the ratio compares the
  // two steps and neither contains the other.
  report({
    name: `Check a snapshot of ${(text.length / 1e6).toFixed(1)} MB`,
    ms: best(() => ServerFrame.parse(frame)),
    floorMs: best(() => JSON.parse(text)),
  });
}

function formattedTexts() {
  const texts = Array.from(
    { length: 1000 },
    (_, index) =>
      `*Train ${index}* leaves at _9:40_, see https://example.org/${index}\n> was ~9:20~\n- ||window seat||`,
  );
  report({ name: "Read 1,000 formatted texts", ms: best(() => texts.map((text) => parseFormatting(text))) });
}

function expenses() {
  const people = Array.from({ length: 20 }, () => uuidv7());
  const settle = () => {
    // Built within the timed work, because the splitting is part of the figure. The shares 1 to 20
    // add up to 210, so 1,000 gives the first person 4.76 and the last 95.24, and the parts have
    // to be rounded. Each person pays for 100 of the 2,000.
    const shared = Array.from({ length: 2000 }, (_, index) => ({
      paidBy: people[index % people.length],
      amountMinor: 1000 + index,
      parts: splitByShares(
        1000 + index,
        people.map((userId, share) => ({ userId, shares: share + 1 })),
      ),
    }));
    return settleUp(balancesOf(shared));
  };
  report({ name: "Split and settle 2,000 expenses", ms: best(settle) });
}
