import { signedIn } from "../endpoint";
import { Failure } from "../failure";
import { MESSAGES } from "../messages";
import { push, pushDevices } from "./pushes";
import { translator } from "./wording";

/** Time to lock the phone and see it come in. */
const DELAY_MS = 5000;

export const testPushEndpoints = [
  signedIn("POST /me/devices/current/test-push", null, (change, { userId, deviceId }) => {
    const device = pushDevices(change.store, userId).find(({ id }) => id === deviceId);
    if (!device?.push_token) throw new Failure("conflict", MESSAGES.noPushToken);
    const body = translator(device.language)(MESSAGES.testPush);
    push(change, device, { data: {}, body, channel: "messages" }, DELAY_MS);
  }),
];
