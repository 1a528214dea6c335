import type { AppRun } from "../machine/AppRun";
import type { Phone } from "../machine/Phone";
import { permission } from "./permissions";

interface Action {
  pressAction: { id: string; launchActivity?: string };
}

interface Notice {
  id: string;
  title: string;
  android: { channelId: string; asForegroundService: boolean; actions?: Action[] };
}

/** What rings, and whether the app is kept running for a call. */
export class CallTray {
  readonly ringing = new Map<string, Notice>();
  ongoing: Notice | null = null;
  /** The app may use the phone's own screen for calls. */
  isCallingApp = false;
  /** Who calls there, by the ring's id. */
  readonly onCallScreen = new Map<string, string>();
}

/** react-native-notify-kit, react-native-callkeep and the media room of @livekit/react-native, without any media. */
export const calls = (app: AppRun) => {
  const { phone } = app;
  const { callTray } = phone;
  /** Android asks once for each group. */
  const groupOf = (name: string) => {
    if (name.endsWith("RECORD_AUDIO")) return permission(app, "the microphone");
    return permission(app, name.endsWith("CAMERA") ? "the camera" : "phone calls");
  };
  const connection = { id: "1", sender: { id: "1", track: null, rtpParameters: PARAMETERS } };
  return {
    NotifeeApiModule: {
      displayNotification(notice: Notice) {
        if (notice.android.asForegroundService) {
          const isNew = !callTray.ongoing;
          callTray.ongoing = notice;
          if (isNew) app.startTask("app.notifee.foreground-service-headless-task", { notification: notice });
        } else {
          callTray.ringing.set(notice.id, notice);
          tell(phone, DELIVERED, notice);
        }
      },
      getDisplayedNotifications: async () =>
        [...callTray.ringing.values()].map((notification) => ({ id: "1", notification })),
      cancelAllNotificationsWithIds(ids: string[]) {
        for (const id of ids) callTray.ringing.delete(id);
      },
      stopForegroundService() {
        callTray.ongoing = null;
      },
    },
    RNCallKeep: {
      checkPhoneAccountEnabled: async () => callTray.isCallingApp,
      async openPhoneAccounts() {
        callTray.isCallingApp = await phone.ask("the calling accounts");
      },
      displayIncomingCall: (id: string, _: string, caller: string) =>
        void callTray.onCallScreen.set(id, caller),
      reportEndCallWithUUID: (id: string) => void callTray.onCallScreen.delete(id),
      endCall: (id: string) => void callTray.onCallScreen.delete(id),
      backToForeground: () => phone.open(),
    },
    PermissionsAndroid: {
      checkPermission: async (name: string) => groupOf(name).known().granted,
      requestPermission: async (name: string) =>
        (await groupOf(name).request()).granted ? "granted" : "denied",
    },
    LivekitReactNativeModule: { getAudioOutputs: async () => ["earpiece", "speaker"] },
    WebRTCModule: {
      peerConnectionInit(_: object, pcId: number) {
        app.soon(() => app.emit("peerConnectionStateChanged", { pcId, connectionState: "connected" }));
        return true;
      },
      peerConnectionCreateOffer: never,
      peerConnectionSetRemoteDescription: never,
      createDataChannel: (peerConnectionId: number, label: string) => ({
        ...{ peerConnectionId, label, reactTag: label, readyState: "open" },
      }),
      peerConnectionAddTransceiver: () => connection,
      frameCryptorFactoryCreateKeyProvider: () => "keys",
      frameCryptorFactoryCreateFrameCryptor: () => "cryptor",
      keyProviderSetSharedKey: async () => ({ result: true }),
      frameCryptorSetKeyIndex: async () => ({ result: true }),
      frameCryptorSetEnabled: async ({ enabled }: { enabled: boolean }) => ({ result: enabled }),
    },
  };
};

/** The two sides would now agree on what they send. */
const never = () => new Promise(() => {});
const PARAMETERS = { encodings: [], codecs: [], headerExtensions: [], rtcp: {}, transactionId: "" };
const ACTION_PRESS = 2;
const DELIVERED = 3;

/** Somebody answers on the phone's own screen for calls. */
export function answerCall({ app, callTray }: Phone) {
  const [callUUID] = callTray.onCallScreen.keys();
  app.emit("RNCallKeepPerformAnswerCallAction", { callUUID });
}

/** Somebody answers there, and ends that again at once. */
export function answerAndEnd(phone: Phone) {
  const [callUUID] = phone.callTray.onCallScreen.keys();
  answerCall(phone);
  phone.callTray.onCallScreen.delete(callUUID);
  phone.app.emit("RNCallKeepPerformEndCallAction", { callUUID });
}

/** Somebody answers or declines on the notification, which goes with that. */
export function pressRing(phone: Phone, id: "answer" | "decline") {
  const [notice] = phone.callTray.ringing.values();
  phone.callTray.ringing.delete(notice.id);
  const { launchActivity } = notice.android.actions!.find(
    ({ pressAction }) => pressAction.id === id,
  )!.pressAction;
  // Under another icon, the page has another name.
  if (launchActivity === "default" || (launchActivity && !phone.icon)) phone.open();
  else phone.wake();
  tell(phone, ACTION_PRESS, notice, { id });
}

function tell({ app }: Phone, type: number, notification: Notice, pressAction?: object) {
  app.startTask("app.notifee.notification-event", { type, detail: { notification, pressAction } });
}
