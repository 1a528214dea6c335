import { bindE2ee, e2eeBound, sealSend } from "../crypto/core";
import { e2eeSession, readStored, setSession } from "../crypto/session";
import { db } from "../db/connection";
import { getConversation } from "../db/conversationQueries";
import { getApiToken, setApiToken } from "../foundation/api";
import { api } from "../foundation/endpoints";
import type { SendMessageInput } from "../model/clientFrames";
import { uuidv7 } from "../model/ids";
import { ownSignIn } from "./accounts";

/** Fails rather than let through what can't be sealed: without a binding, the core would send it as it is. */
export async function sealReply(reply: SendMessageInput): Promise<SendMessageInput> {
  // Without knowing who is in it, the core would seal for nobody. It comes with the next connection.
  if (!getConversation(db, reply.conversationId)) throw new Error("The chat is new to this phone");
  if (!e2eeBound()) await bindFromStorage();
  const { type: _, ref: __, ...sealed } = await sealSend({ type: "message.send", ref: uuidv7(), ...reply });
  return sealed;
}

/** For the rest of the process, or until an engine brings its own. */
async function bindFromStorage() {
  const signIn = await ownSignIn();
  if (signIn.state !== "present") throw new Error("Nobody is signed in");
  const { token, deviceId, me } = signIn;
  if (!getApiToken()) setApiToken(token);
  if (!e2eeSession()) {
    const session = await readStored(me.id);
    if (session?.deviceId === deviceId) setSession(session);
  }
  if (e2eeBound()) return; // the app was opened meanwhile
  bindE2ee({
    db,
    // Keys that others need for the answer. What else the core asks for waits for the next connection.
    async request(frame) {
      if (frame.type === "keys.share") await api.keys.share(frame.shares);
      return undefined;
    },
    log() {},
    isAway: true,
  });
}
