/*
 * Times how long the app in the background takes for a pushed message, beside opening the same
 * envelope alone. Two test phones make real envelopes, and the receiver's sign-in and sender keys
 * are put where the app's own code finds them. That has to be done before the first timed push.
 * Both sides start from the same reset in timed, and the quickest of each is reported.
 */
import { persist } from "../src/auth/storedSignIn";
import { bindE2ee } from "../src/crypto/core";
import { TestPhone, TestService } from "../src/crypto/testing/phones";
import { db, retryDatabase } from "../src/db/connection";
import { senderKeys } from "../src/db/schema/encryption";
import { MAIN_SLOT } from "../src/foundation/accountSlots";
import { setApiUrl } from "../src/foundation/serverAddress";
import { startAnsweringServer } from "../src/foundation/testing/answeringServer";
import type { AuthResponse } from "../src/model/account";
import { defineNotificationTask } from "../src/notifications/backgroundTask";
import { sealedPushOf } from "../src/notifications/pushData";
import { openSealed } from "../src/notifications/pushedMessages";
import { setAppPhase } from "../src/platform/appState.node";
import { notificationPhone } from "../src/platform/notifications.node";
import { fill, idOf, MESSAGES } from "./largeAccount";
import { report } from "./report";

const ROUNDS = 15;
/**
 * Added to the floor to make the limit: an envelope that opens in 30 ms allows 50 for the whole
 * push.
 */
const MARGIN_MS = 20;

/** What the system starts the closed app for, against opening the database and the envelope alone. */
export async function main() {
  fill(db);
  const service = await startAnsweringServer();
  await setApiUrl(service.url);
  const pushes = await sealedPushes(ROUNDS);
  setAppPhase("background");
  defineNotificationTask();

  let [floorMs, ms] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
  for (const data of pushes) {
    const push = sealedPushOf(data)!;
    const bare = await timed(() => openSealed(db, push));
    // An envelope that fails to open could end early and make the floor too low.
    if (!bare.result) throw new Error("The envelope doesn't open");
    const whole = await timed(() => notificationPhone.push({ id: push.messageId, data }));
    floorMs = Math.min(floorMs, bare.ms);
    ms = Math.min(ms, whole.ms);
  }
  service.close();
  const shown = notificationPhone.shown[0]?.content.subtitle;
  // The count in the notification has to begin with the number of pushes. A task that quietly did
  // nothing would otherwise look very fast.
  if (!shown?.startsWith(String(ROUNDS))) throw new Error("The phone doesn't show them all");
  report({
    name: `A push, with ${MESSAGES} messages stored`,
    ms,
    floorMs,
    limitMs: Math.round(floorMs + MARGIN_MS),
  });
}

/** From a closed database, and without any key at hand. */
async function timed<Result>(work: () => Result | Promise<Result>) {
  // Unbinding the keys happens before the clock starts, while getting the database back is part of
  // the time on both sides.
  bindE2ee(null);
  const startedAt = performance.now();
  retryDatabase();
  const result = await work();
  return { result, ms: performance.now() - startedAt };
}

async function sealedPushes(count: number): Promise<object[]> {
  const keys = new TestService();
  const [ana, me] = [new TestPhone(keys), new TestPhone(keys)];
  const conversationId = idOf("c", 0);
  for (const phone of [ana, me]) phone.addChat(conversationId, "direct");
  // The service has to know who is in the chat before ana sends, so that her messages reach the
  // other phone.
  keys.setPeople(conversationId, [ana.userId, me.userId]);
  const user = { id: me.userId, username: "me", pushPreviews: true };
  await persist({ token: "token", deviceId: me.deviceId, user } as AuthResponse, MAIN_SLOT);

  const pushes: object[] = [];
  for (let number = 0; number < count; number++) {
    const { id, senderId, kind, content } = await ana.send(conversationId);
    // The seq goes on from 100,000, above those of the stored messages.
    const place = { to: me.userId, conversationId, messageId: id, seq: MESSAGES + number };
    pushes.push({ ...place, senderId, kind, envelope: content, title: "Ana", senderName: "Ana" });
  }
  // One sync after the last message is enough to bring the phone the keys for them.
  await me.sync();
  // The test phone has a database of its own. Its sender keys are copied into the app's, which
  // openSealed is given.
  db.insert(senderKeys).values(me.db.select().from(senderKeys).all()).run();
  return pushes;
}
