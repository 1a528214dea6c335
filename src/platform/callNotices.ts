import { NativeModules, Platform } from "react-native";
import system, {
  AndroidCategory,
  AndroidForegroundServiceType,
  AndroidImportance,
  AndroidVisibility,
  type Event,
  EventType,
} from "react-native-notify-kit";
import { appState } from "./appState";
import { callAccess } from "./callAccess";
import { type CallNotices, ONGOING_CHANNEL, RINGING_CHANNEL, type RingButton } from "./callNoticeContract";

const ONGOING = "ongoing-call";
const LOOK = { smallIcon: "notification_icon", color: "#5B4BFF" };
/** Not by its name: under another icon, the system starts nothing of that name. */
const APP = "default";
const OPENS_APP = { id: "default", launchActivity: APP };
/** Before Android 12, the library itself looks for the page by its name, and finds none under another icon. */
const FINDS_APP = Number(Platform.Version) >= 31;
/**
 * It ends at once. With it, the system wakes the screen and leaves the ring on top of it until somebody decides; the
 * app itself would come up behind the locked screen and take over the ringing.
 */
const WAKES_SCREEN = { id: "ring", launchActivity: "app.notifee.core.NotificationReceiverActivity" };

/** Before Android 8, notifications have no end, and would ring until somebody came. */
const RINGS_ON = Number(Platform.Version) >= 26;

/** As long as a call goes on, its task does too: else the system would let no timer go off in the background. */
let task: { end(): void } | null = null;

export const callNotices: CallNotices | null = {
  onButton(listener) {
    const hear = async ({ type, detail: { pressAction, notification } }: Event) => {
      const opensApp = type === EventType.PRESS || pressAction?.id === "answer";
      if (opensApp && !FINDS_APP) NativeModules.RNCallKeep?.backToForeground();
      if (type === EventType.ACTION_PRESS) await listener(pressAction?.id as RingButton, notification?.data);
    };
    system.onBackgroundEvent(hear);
    system.onForegroundEvent((event) => void hear(event));
    system.registerForegroundService(async () => {
      if (!task) return; // it started after the call was over
      const { promise, resolve } = Promise.withResolvers<void>();
      task.end = resolve;
      await promise;
    });
  },

  async ring(id, { title, text, answer, decline, data, forMs }) {
    try {
      if (await system.isChannelBlocked(RINGING_CHANNEL)) return false;
      await system.displayNotification({
        ...{ id, title: plain(title), body: plain(text), data },
        android: {
          ...{ ...LOOK, channelId: RINGING_CHANNEL, category: AndroidCategory.CALL },
          ...{ importance: AndroidImportance.HIGH, visibility: AndroidVisibility.PUBLIC },
          ...{ ongoing: true, loopSound: RINGS_ON, timeoutAfter: forMs },
          ...{ pressAction: OPENS_APP, fullScreenAction: WAKES_SCREEN },
          actions: [
            { title: plain(decline), pressAction: { id: "decline" } },
            { title: plain(answer), pressAction: { id: "answer", launchActivity: APP } },
          ],
        },
      });
      return true;
    } catch {
      return false; // notifications are switched off
    }
  },

  async ringing() {
    const shown = await system.getDisplayedNotifications();
    const rings = shown.filter(
      ({ notification }) => notification.android?.channelId === RINGING_CHANNEL && notification.id,
    );
    return rings.map(({ id, notification }) => notification.id ?? id!);
  },
  stopRinging: (id) => system.cancelDisplayedNotification(id),

  async startOngoing({ title, text }) {
    // The system ends an app that uses these without leave, or from the background.
    const [microphone, camera] = await Promise.all([callAccess.microphone.read(), callAccess.camera.read()]);
    if (!microphone.granted || appState.current() !== "active") return false;
    const { FOREGROUND_SERVICE_TYPE_MICROPHONE, FOREGROUND_SERVICE_TYPE_CAMERA } =
      AndroidForegroundServiceType;
    task ??= { end() {} };
    try {
      await system.displayNotification({
        ...{ id: ONGOING, title, body: text },
        android: {
          ...{ ...LOOK, channelId: ONGOING_CHANNEL, ongoing: true, pressAction: OPENS_APP },
          asForegroundService: true,
          foregroundServiceTypes: [
            FOREGROUND_SERVICE_TYPE_MICROPHONE,
            ...(camera.granted ? [FOREGROUND_SERVICE_TYPE_CAMERA] : []),
          ],
        },
      });
      return true;
    } catch {
      return false;
    }
  },

  async stopOngoing() {
    if (!task) return;
    task.end();
    task = null;
    await system.stopForegroundService();
  },
};

/** The library reads HTML. People write "<3". */
function plain(text: string): string {
  return text.replace(/&/g, "&amp;").replace(/</g, "&lt;");
}
