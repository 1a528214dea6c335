const { readFileSync } = require("node:fs");

const CALL_DEVICE =
  "react-native-incall-manager/android/src/main/java/com/zxcpoiu/incallmanager/InCallManagerModule.java";
const CALL_SCREEN = "react-native-callkeep/android/src/main/java/io/wazo/callkeep/RNCallKeepModule.java";
const RING_NOTICE = "react-native-notify-kit/android/build.gradle";
const SCREEN_NOTICE =
  "@livekit/react-native-webrtc/android/src/main/java/com/oney/WebRTCModule/MediaProjectionNotification.java";
const SMALL_WINDOW = "expo-pip/android/src/main/java/expo/modules/pip/ExpoPipModule.kt";
const SOUND_CONVERTER =
  "@siteed/audio-studio/android/src/main/java/net/siteed/audiostudio/AudioStudioModule.kt";

/** What stands in a library, and what takes its place. The latter tells that it is mended: nothing else may read so. */
const MENDS = [
  // What tells the caller that it rings would turn the loudspeaker on, and leave it on for the call.
  [CALL_DEVICE, "private boolean automatic = true;", "private boolean automatic = false;"],
  // Played before the call has set its sound up, it would leave the phone in a call's sound for good.
  [CALL_DEVICE, "audioManager.setMode(AudioManager.MODE_IN_COMMUNICATION);", "// The call does that."],
  // Where the system can't darken the screen at the ear, the library can, but doesn't make it bright again.
  [CALL_DEVICE, "manualTurnScreenOff();", "// It stays bright."],
  [CALL_DEVICE, "manualTurnScreenOn();", "// It is bright."],
  // React Native refuses two functions of one name by now: the app would not even start.
  [
    CALL_SCREEN,
    "void displayIncomingCall(String uuid, String number, String callerName) {",
    "void ring(String uuid, String number, String callerName) {",
  ],
  [
    CALL_SCREEN,
    "void startCall(String uuid, String number, String callerName) {",
    "void call(String uuid, String number, String callerName) {",
  ],
  // It would end the app together with its page, as when that is swiped away during a call.
  [CALL_SCREEN, "void onHostDestroy() {", "void onHostDestroy() { if (true) return;"],
  // Not every phone has these settings. Not to find them would end the app, too.
  [
    CALL_SCREEN,
    "context.startActivity(intent);",
    "try { context.startActivity(intent); } catch (RuntimeException error) { }",
  ],
  // All libraries are built for the same Android.
  [RING_NOTICE, "compileSdk = 35", "compileSdk = rootProject.ext.compileSdkVersion"],
  // Without an icon, the system shows a notice of its own, which doesn't say that the screen is shared.
  [SCREEN_NOTICE, '"ic_notification"', '"notification_icon"'],
  // It opens the small window, but has no way to close it once the call is over.
  [
    SMALL_WINDOW,
    'Function("enterPipMode", this@ExpoPipModule::enterPipMode)',
    `Function("enterPipMode", this@ExpoPipModule::enterPipMode)

        Function("leavePipMode") { appContext.currentActivity?.moveTaskToBack(false) }`,
  ],
  // Only to hear of the window, which the app does by itself. It fails when the app starts on its way out.
  [SMALL_WINDOW, "= this\n\n        attachFragment()\n", "= this\n\n\n"],
  // In an app that may use Bluetooth, it would put each device that connects into the sound of calls: music would stop,
  // and a call change to another headset.
  [
    SOUND_CONVERTER,
    "AudioDeviceManager(context, enableDeviceDetection)",
    "AudioDeviceManager(context, false)",
  ],
];

exports.MENDED_FILES = [...new Set(MENDS.map(([path]) => path))];

/** A library's source as the Android project has it. */
exports.readMended = (file) =>
  MENDS.filter(([path]) => file.endsWith(path)).reduce(
    (source, [path, before, after]) => {
      if (source.includes(after)) return source;
      if (!source.includes(before)) throw new Error(`This library has changed, look at it again: ${path}`);
      return source.replaceAll(before, after);
    },
    readFileSync(file, "utf8"),
  );
