// biome-ignore lint/correctness/useReactNativePlatformComponents: pages and tests have files of their own
import { PermissionsAndroid, Platform } from "react-native";
import RNCallKeep, { CONSTANTS } from "react-native-callkeep";
import type { CallScreen, CallScreenEvents, EndReason } from "./callScreenContract";

const { FAILED, MISSED, REMOTE_ENDED, ANSWERED_ELSEWHERE, DECLINED_ELSEWHERE } = CONSTANTS.END_CALL_REASONS;
const REASONS: Record<EndReason, number> = {
  remote: REMOTE_ENDED,
  unanswered: MISSED,
  answeredElsewhere: ANSWERED_ELSEWHERE,
  declinedElsewhere: DECLINED_ELSEWHERE,
  failed: FAILED,
};
const { READ_PHONE_NUMBERS, READ_PHONE_STATE, CALL_PHONE, RECORD_AUDIO } = PermissionsAndroid.PERMISSIONS;
/** From this level on, the number has a permission of its own. */
const ANDROID_11 = 30;

export const callScreen: CallScreen | null =
  Platform.OS === "android"
    ? {
        async isReady() {
          const ownNumber = Number(Platform.Version) >= ANDROID_11 ? READ_PHONE_NUMBERS : READ_PHONE_STATE;
          for (const permission of [ownNumber, CALL_PHONE, RECORD_AUDIO]) {
            if (!(await PermissionsAndroid.check(permission))) return false;
          }
          return RNCallKeep.checkPhoneAccountEnabled();
        },

        setup: ({ title, description, cancel, ok }) =>
          RNCallKeep.setup({
            ios: { appName: "Tolvex" },
            android: {
              ...{ alertTitle: title, alertDescription: description, cancelButton: cancel, okButton: ok },
              ...{ additionalPermissions: [], selfManaged: false },
            },
          }),

        listen({ onAnswer, onEnd, onDisplayed, onMuted }) {
          RNCallKeep.addEventListener("answerCall", ({ callUUID }) => onAnswer(callUUID));
          RNCallKeep.addEventListener("endCall", ({ callUUID }) => onEnd(callUUID));
          RNCallKeep.addEventListener("didDisplayIncomingCall", ({ callUUID, error, errorCode }) =>
            onDisplayed(callUUID, problemOf(error, errorCode)),
          );
          RNCallKeep.addEventListener("didPerformSetMutedCallAction", ({ callUUID, muted }) =>
            onMuted(callUUID, muted),
          );
        },

        async replay(events) {
          for (const { name, data } of await RNCallKeep.getInitialEvents()) tell(events, name, data);
          RNCallKeep.clearInitialEvents();
        },

        showIncoming: (ringId, handle, caller, hasVideo) =>
          RNCallKeep.displayIncomingCall(ringId, handle, caller, "generic", hasVideo),
        answer: RNCallKeep.answerIncomingCall,
        setActive: RNCallKeep.setCurrentCallActive,
        setMuted: RNCallKeep.setMutedCall,
        end: RNCallKeep.endCall,
        reportEnd: (ringId, reason) => RNCallKeep.reportEndCallWithUUID(ringId, REASONS[reason]),
        bringToFront: RNCallKeep.backToForeground,
      }
    : null;

function tell(events: CallScreenEvents, name: string, data: unknown) {
  const { callUUID, error, errorCode, muted } = Object(data);
  if (typeof callUUID !== "string") return;
  if (name === "RNCallKeepPerformAnswerCallAction") events.onAnswer(callUUID);
  if (name === "RNCallKeepPerformEndCallAction") events.onEnd(callUUID);
  if (name === "RNCallKeepDidDisplayIncomingCall") events.onDisplayed(callUUID, problemOf(error, errorCode));
  if (name === "RNCallKeepDidPerformSetMutedCallAction") events.onMuted(callUUID, muted === true);
}

function problemOf(error: string | undefined, code: string | undefined) {
  if (code === "CallUUIDAlreadyExists") return "exists";
  return error || code ? "failed" : null;
}
