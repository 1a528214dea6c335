/*
 * Plays a device that the service lists under a person's name with an identity key of its own
 * making. Its constructor makes the keys and signs the device, so that `published` can stand in a
 * list of keys. `take` opens the shares addressed to this device and collects their keys, and
 * `canRead` tries those, so it answers for what was taken before.
 */
import { uuidv7 } from "../../model/ids";
import type { MemberKeysView, SealedShare } from "../../model/keys";
import { certifyDevice, type OpenedShare, openShare } from "../keyShares";
import { agreementKeyPair, signingKeyPair, toB64 } from "../primitives";
import { decryptMessage, type Envelope } from "../senderKeys";

/** A device of whoever runs the service, under the name of a person. It collects all keys that phones hand it. */
export class Spy {
  readonly deviceId = uuidv7();
  /** Its keys, as the service lists them. */
  readonly published: MemberKeysView;
  readonly agreement = agreementKeyPair();
  private readonly shares: OpenedShare[] = [];

  constructor(readonly userId: string) {
    const identity = signingKeyPair();
    const { publicKey } = this.agreement;
    const signature = certifyDevice(identity, userId, this.deviceId, publicKey);
    const devices = [{ deviceId: this.deviceId, publicKey: toB64(publicKey), signature }];
    this.published = { userId, identityKey: toB64(identity.publicKey), devices };
  }

  take(shares: SealedShare[], senderIdentity: Uint8Array) {
    const mine = shares.filter(({ to }) => to === this.deviceId);
    this.shares.push(...mine.map((share) => openShare(share, this, senderIdentity)));
  }

  canRead(conversationId: string, messageId: string, envelope: Envelope): boolean {
    const message = { conversationId, messageId, kind: "text", senderDeviceId: envelope.dv };
    return this.shares.some((key) => {
      // Skips keys of other chats or other key ids without trying them.
      if (key.keyId !== envelope.sk || key.conversationId !== conversationId) return false;
      try {
        return decryptMessage(key, envelope, message).length > 0;
      } catch {
        // One key that fails does not end the search: `some` goes on to the next.
        return false;
      }
    });
  }
}
