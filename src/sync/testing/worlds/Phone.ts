import { certifyDevice } from "../../../crypto/keyShares";
import { agreementKeyPair, randomBytes, signingKeyPair, toB64 } from "../../../crypto/primitives";
import { type E2eeSession, sessionFrom } from "../../../crypto/session";
import type { AuthResponse } from "../../../model/account";
import { App, type Refusals } from "./App";
import type { Setting } from "./Setting";

export type AccountKeys = Pick<E2eeSession, "identity" | "entropy">;

/** What stays on a phone however often the system ends the app. */
export class Phone {
  readonly userId: string;
  readonly deviceId: string;
  readonly token: string;
  readonly files = new Map<string, Uint8Array>();
  /** Null while this phone has no keys. */
  session: E2eeSession | null = null;
  /** Its account has some then, here or elsewhere. */
  hasPublishedKeys = false;
  /** In milliseconds: somebody may have set it wrong. */
  clockIsAheadBy = 0;
  /** Null while the app doesn't run. */
  app: App | null = null;

  constructor(
    readonly name: string,
    signIn: AuthResponse,
    readonly databaseFile: string,
    readonly setting: Setting,
  ) {
    this.userId = signIn.user.id;
    this.deviceId = signIn.deviceId;
    this.token = signIn.token;
  }

  /** The account's first phone makes its keys, the others get them. Answers what the service has to publish. */
  setUpKeys({ identity, entropy }: AccountKeys = { identity: signingKeyPair(), entropy: randomBytes(16) }) {
    const { secretKey, publicKey } = agreementKeyPair();
    this.session = sessionFrom(this.userId, this.deviceId, identity.secretKey, secretKey, entropy);
    this.hasPublishedKeys = true;
    const signature = certifyDevice(identity, this.userId, this.deviceId, publicKey);
    return { identityKey: toB64(identity.publicKey), device: { publicKey: toB64(publicKey), signature } };
  }

  start(onDeath: () => void, refusals: Refusals = { onRefused() {}, onTold() {} }) {
    const die = () => {
      this.app = null;
      onDeath();
    };
    this.app = new App(this, die, refusals);
  }
}
