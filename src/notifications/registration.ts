import { getDeviceInfo } from "../auth/deviceInfo";
import { api } from "../foundation/endpoints";
import { usePrefsStore } from "../foundation/prefs";
import { PUSH_PROJECT_ID } from "../foundation/serverAddress";
import { LIMITS } from "../model/limits";
import { appState } from "../platform/appState";
import { notifications } from "../platform/notifications";
import { oneAtATime } from "../ui/prompts";
import { notificationKinds } from "./kinds";

let isSetUp = false;
/** The person has said no. They are asked again after the next start, as long as the system lets that happen. */
let wasRefused = false;

export function configureNotifications() {
  if (isSetUp) return;
  isSetUp = true;
  notifications.setUp(notificationKinds());
}

/**
 * Tells the service where pushes reach this device, and answers that token. Without one it says all the same that the
 * account is in use here: after a change of accounts the service takes it for put aside. Null means that it has to be
 * tried again.
 */
export async function registerForPush(): Promise<string | null> {
  try {
    const pushToken = (await isAllowed()) && PUSH_PROJECT_ID ? await readToken(PUSH_PROJECT_ID) : null;
    const { name, appVersion, language } = getDeviceInfo();
    await api.me.updateCurrentDevice({
      ...(pushToken && { pushToken }),
      ...{ name, appVersion, language, parked: false },
      lockedChats: usePrefsStore.getState().lockedChats.slice(-LIMITS.MAX_LOCKED_CHATS),
    });
    return pushToken;
  } catch {
    return null;
  }
}

async function isAllowed(): Promise<boolean> {
  const known = await notifications.permission();
  if (known?.granted || wasRefused || !notifications.asksAnytime) return known?.granted ?? false;
  return oneAtATime(async () => {
    // A system that won't ask says no at once: that wasn't the person.
    let wasAsked = false;
    const stopWatching = appState.onChange((phase) => {
      wasAsked ||= phase !== "active";
    });
    try {
      const isGranted = (await notifications.askPermission())?.granted ?? false;
      if (!isGranted && wasAsked) wasRefused = true;
      return isGranted;
    } finally {
      stopWatching();
    }
  });
}

/** The push service can't always be reached. */
function readToken(projectId: string): Promise<string | null> {
  return notifications.pushToken(projectId).catch(() => null);
}
