import { getPlatformFeaturesAsync } from "expo-device";
// biome-ignore lint/correctness/useReactNativePlatformComponents: pages and tests have files of their own
import { NativeModules, PermissionsAndroid, Platform } from "react-native";
import RNCallKeep, { CONSTANTS } from "react-native-callkeep";
import { callDevice } from "./callDevice";
import type { CallScreen, EndReason } from "./callScreenContract";

const { FAILED, MISSED, REMOTE_ENDED, ANSWERED_ELSEWHERE, DECLINED_ELSEWHERE } = CONSTANTS.END_CALL_REASONS;
const REASONS: Record<EndReason, number> = {
  remote: REMOTE_ENDED,
  unanswered: MISSED,
  answeredElsewhere: ANSWERED_ELSEWHERE,
  declinedElsewhere: DECLINED_ELSEWHERE,
  failed: FAILED,
};
/** Its texts are for a question that only the library's own set-up asks. */
const OPTIONS = {
  ios: { appName: "Tolvex" },
  android: {
    ...{ alertTitle: "", alertDescription: "", cancelButton: "", okButton: "" },
    ...{ additionalPermissions: [], selfManaged: false },
  },
};
const { READ_PHONE_NUMBERS, CALL_PHONE, RECORD_AUDIO } = PermissionsAndroid.PERMISSIONS;
const NEEDED = [READ_PHONE_NUMBERS, CALL_PHONE, RECORD_AUDIO];
/** On older ones the library waits for ever before it shows a call. */
const ANDROID_11 = 30;

export const callScreen: CallScreen | null =
  Platform.OS === "android" && Number(Platform.Version) >= ANDROID_11
    ? {
        async exists() {
          const features = await getPlatformFeaturesAsync();
          const names = ["telecom", "connectionservice"]; // the latter up to Android 12
          return names.some((name) => features.includes(`android.software.${name}`));
        },

        async isReady() {
          for (const permission of NEEDED) if (!(await PermissionsAndroid.check(permission))) return false;
          return RNCallKeep.checkPhoneAccountEnabled();
        },

        async askPermissions() {
          // One by one: who says no to the first is not bothered with the others.
          for (const permission of NEEDED) {
            if ((await PermissionsAndroid.request(permission)) !== "granted") return false;
          }
          return true;
        },

        // Not by the library's own set-up: that one fails without a screen, and never ends when its question is
        // answered with the back button.
        register(events) {
          RNCallKeep.addEventListener("answerCall", ({ callUUID }) => events.onAnswer(callUUID));
          RNCallKeep.addEventListener("endCall", ({ callUUID }) => events.onEnd(callUUID));
          RNCallKeep.addEventListener("createIncomingConnectionFailed", ({ callUUID }) =>
            events.onDisplayed(callUUID, "failed"),
          );
          RNCallKeep.addEventListener("didPerformSetMutedCallAction", ({ callUUID, muted }) =>
            events.onMuted(callUUID, muted),
          );
          RNCallKeep.registerPhoneAccount(OPTIONS);
          RNCallKeep.registerAndroidEvents();
          RNCallKeep.setAvailable(true);
          RNCallKeep.endAllCalls();
        },

        openSettings: () => NativeModules.RNCallKeep.openPhoneAccounts(),

        showIncoming: (ringId, handle, caller, hasVideo) =>
          RNCallKeep.displayIncomingCall(ringId, handle, caller, "generic", hasVideo),
        answer: RNCallKeep.answerIncomingCall,
        setActive: RNCallKeep.setCurrentCallActive,
        unmute: () => callDevice().setMicrophoneMute(false),
        end: RNCallKeep.endCall,
        reportEnd: (ringId, reason) => RNCallKeep.reportEndCallWithUUID(ringId, REASONS[reason]),
        bringToFront: RNCallKeep.backToForeground,
      }
    : null;
