/*
 * Takes the set-up and restore of keys through a running service: keys are made, opened with the
 * words on the next phone, handed to a phone and a computer, replaced, and made on two devices at
 * once. The tests in the block share one service and one database. Their order counts: the
 * hand-over needs the session that the first test restored, and the third expects the linked
 * computer's. The last test plays the service instead, and signs out at one request after another
 * to see that no keys stay behind.
 */
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest";
import { startService } from "../../../service/testing/people";
import { bindE2ee, uploadBackup } from "../../crypto/core";
import { useE2eeStore } from "../../crypto/e2eeStore";
import { agreementKeyPair, randomBytes, toB64 } from "../../crypto/primitives";
import { newRecoveryPhrase } from "../../crypto/recovery";
import { e2eeSession, readStored } from "../../crypto/session";
import { db } from "../../db/connection";
import { senderKeys } from "../../db/schema/encryption";
import { setApiToken } from "../../foundation/api";
import { api } from "../../foundation/endpoints";
import type { AuthResponse } from "../../model/account";
import { uuidv7 } from "../../model/ids";
import { useAuthStore } from "../authStore";
import { PublishedKeys, playKeyService, signIn, signOut } from "../testing/keyService";
import { openHandoff, openLink } from "./handoffCodes";
import { checkKeys } from "./keyCheck";
import {
  draftKeys,
  handKeysTo,
  type KeyDraft,
  linkComputer,
  recoveryWords,
  restoreEncryption,
  restoreEncryptionFrom,
  turnOnEncryption,
} from "./keySetup";

const device = { platform: "android" as const, name: "Phone", appVersion: "1.7.0" };
const password = "password";
const status = () => useE2eeStore.getState().status;

describe("with the service", () => {
  let service: Awaited<ReturnType<typeof startService>>;
  let draft: KeyDraft;
  const key = aSenderKey();

  beforeAll(async () => {
    service = await startService();
    bindE2ee({ db, request: async () => undefined, log: () => {} });
    const account = { inviteCode: "BV-PLAY-2345", username: "ana", password, displayName: "Ana", device };
    use(await api.auth.register(account));
    await checkKeys();
    expect(status()).toBe("setup");
    draft = draftKeys();
    await turnOnEncryption(draft);
    // Goes up with the backup, so that the first test can look for it on the next phone.
    db.insert(senderKeys).values(key).run();
    await uploadBackup();
  });
  afterAll(() => service.close());

  test("the words open the account on the next phone, and others don't", async () => {
    expect([status(), recoveryWords()]).toEqual(["ready", draft.words]);
    await signOut();
    expect([status(), recoveryWords()]).toEqual(["idle", null]);

    use(await api.auth.login({ username: "ana", password, device }));
    await checkKeys();
    expect(status()).toBe("restore");
    // The spy still calls the real method, which the restores below need. It shows that eleven
    // words are turned down before the service is asked for the backup.
    const asked = vi.spyOn(api.keys, "backup");
    await expect(restoreEncryption(draft.words.slice(1).join(" "))).rejects.toThrow("12-word");
    expect(asked).not.toHaveBeenCalled();
    await expect(restoreEncryption(newRecoveryPhrase())).rejects.toMatchObject({ code: "wrong-phrase" });
    expect([status(), e2eeSession()]).toEqual(["restore", null]);

    // Differs from the drafted words by outer spaces, line breaks and capitals, none of which may
    // matter.
    await restoreEncryption(` ${draft.words.join("\n").toUpperCase()} `);
    expect(status()).toBe("ready");
    expect(db.select().from(senderKeys).get()).toMatchObject({ keyId: key.keyId, backedUp: true });
    expect(await api.keys.me()).toMatchObject({
      device: { publicKey: toB64(e2eeSession()!.device.publicKey) },
    });
  });

  test("a phone hands the keys to a new one, and to a computer", async () => {
    // One key pair serves both ways: its public half goes out with the handoff and the link, and
    // the whole pair is needed below to open what was sealed for it.
    const code = agreementKeyPair();
    const phone = await api.auth.login({ username: "ana", password, device });
    expect(await handKeysTo({ deviceId: phone.deviceId, publicKey: code.publicKey })).toBe("Phone");
    const link = await api.links.start({ publicKey: toB64(code.publicKey), device });
    await linkComputer({ linkId: link.linkId, publicKey: code.publicKey });
    await signOut();
    // The link itself is unchanged; what this device lost with the sign-out is the keys to hand
    // over.
    await expect(linkComputer({ linkId: link.linkId, publicKey: code.publicKey })).rejects.toThrow("no keys");

    use(phone);
    const { handoff } = await api.keys.handoff();
    await restoreEncryptionFrom(openHandoff(handoff!.sealed, code, phone.deviceId));
    expect([status(), recoveryWords()]).toEqual(["ready", draft.words]);
    await signOut();

    const claimed = await api.links.claim(link.linkId, link.claim);
    if (claimed.status !== "linked") throw new Error("Not linked");
    use(claimed.auth);
    await restoreEncryptionFrom(openLink(claimed.sealed, code, link.linkId));
    expect([status(), recoveryWords()]).toEqual(["ready", draft.words]);
  });

  test("after starting over, the old words are known for what they are", async () => {
    // Still the session of the computer linked in the test before, whose keys took the place of no
    // others.
    expect(e2eeSession()?.replacedOthersAt).toBeUndefined();
    await signInAgain("ana");
    await turnOnEncryption(draftKeys());
    expect((await readStored(e2eeSession()!.userId))?.replacedOthersAt).toBeGreaterThan(0);
    await signInAgain("ana");
    await expect(restoreEncryption(draft.words.join(" "))).rejects.toMatchObject({ isOldPhrase: true });
    await expect(restoreEncryption(newRecoveryPhrase())).rejects.toMatchObject({ isOldPhrase: false });
  });

  test("of two devices that set up keys at the same time, the later one takes over the first one's", async () => {
    await signOut();
    const account = { inviteCode: "BV-PLAY-2345", username: "ben", password, displayName: "Ben", device };
    const phone = await api.auth.register(account);
    await signInAgain("ben");
    const first = draftKeys();
    await turnOnEncryption(first);

    await signOut();
    use(phone); // which was asked to make keys before that
    // `use` alone runs no key check, unlike `signInAgain`, so this phone starts without having
    // seen that the account got keys meanwhile. The set-up must fail and leave those of `first` in
    // place, whose words then open the account.
    await expect(turnOnEncryption(draftKeys())).rejects.toMatchObject({ code: "overtaken" });
    expect([status(), e2eeSession()]).toEqual(["restore", null]);
    await restoreEncryption(first.words.join(" "));
    expect(status()).toBe("ready");
  });
});

async function signInAgain(username: string) {
  await signOut();
  use(await api.auth.login({ username, password, device }));
  await checkKeys();
}

test("what outlives a sign-out leaves no keys behind", async () => {
  const [ana, phone] = [uuidv7(), uuidv7()];
  const published = new PublishedKeys();
  const play = playKeyService(() => published);
  const draft = draftKeys();
  signIn(ana, phone);
  await turnOnEncryption(draft);

  for (const work of [() => turnOnEncryption(draft), () => restoreEncryptionFrom(draft.entropy)]) {
    // Round `wait` signs out at the request of that number. Once the work makes fewer requests
    // than that, it ends undisturbed and resolves to undefined, which ends the loop.
    for (let wait = 1, hasEnded = false; !hasEnded; wait++) {
      await signOut();
      signIn(ana, phone);
      let count = 0;
      play.beforeAnswer = () => {
        if (++count === wait) void signOut();
      };
      const failure = await work().catch((error) => error);
      // In the last round `count` is still below `wait`, so without this a later call could set
      // off the sign-out after all.
      play.beforeAnswer = () => {};
      hasEnded = failure === undefined;
      // Ending in round five or later means that at least four interrupted rounds went before. A
      // hook that never ran would end the loop in round one.
      if (hasEnded) expect(wait).toBeGreaterThan(4);
      else expect(failure).toMatchObject({ code: "signed-out" });
      if (!hasEnded) expect([status(), e2eeSession(), await readStored(ana)]).toEqual(["idle", null, null]);
    }
  }
});

/**
 * Makes an answer from the service the current sign-in: requests go out with its token, and
 * `keyOwner` reads the user and the device id from the store.
 */
function use({ token, deviceId, user }: AuthResponse) {
  setApiToken(token);
  useAuthStore.setState({ status: "signedIn", token, deviceId, me: user });
}

function aSenderKey(): typeof senderKeys.$inferInsert {
  return {
    conversationId: uuidv7(),
    senderDeviceId: uuidv7(),
    senderUserId: uuidv7(),
    keyId: toB64(randomBytes(16)),
    baseIteration: 0,
    baseChainKey: toB64(randomBytes(32)),
    signingPublic: toB64(randomBytes(32)),
    createdAt: 1,
  };
}
