const { readFileSync, writeFileSync } = require("node:fs");
const { join } = require("node:path");
const { AndroidConfig, withAndroidManifest, withDangerousMod } = require("expo/config-plugins");

/** Keeps libraries from what they do at the cost of the phone's owner. */
module.exports = (config) => withOwnButtons(withMends(config));

const CALL_DEVICE =
  "react-native-incall-manager/android/src/main/java/com/zxcpoiu/incallmanager/InCallManagerModule.java";
const SCREEN_NOTICE =
  "@livekit/react-native-webrtc/android/src/main/java/com/oney/WebRTCModule/MediaProjectionNotification.java";
const SOUND_CONVERTER =
  "@siteed/audio-studio/android/src/main/java/net/siteed/audiostudio/AudioStudioModule.kt";

/** What stands in a library, and what takes its place. */
const MENDS = [
  // What tells the caller that it rings would turn the loudspeaker on, and leave it on for the call.
  [CALL_DEVICE, "private boolean automatic = true;", "private boolean automatic = false;"],
  // Played before the call has set its sound up, it would leave the phone in a call's sound for good.
  [CALL_DEVICE, "audioManager.setMode(AudioManager.MODE_IN_COMMUNICATION);", "// The call does that."],
  // Where the system can't darken the screen at the ear, the library can, but doesn't make it bright again.
  [CALL_DEVICE, "manualTurnScreenOff();", "// It stays bright."],
  [CALL_DEVICE, "manualTurnScreenOn();", "// It is bright."],
  // Without an icon, the system shows a notice of its own, which doesn't say that the screen is shared.
  [SCREEN_NOTICE, '"ic_notification"', '"notification_icon"'],
  // In an app that may use Bluetooth, it would put each device that connects into the sound of calls: music would stop,
  // and a call change to another headset.
  [
    SOUND_CONVERTER,
    "AudioDeviceManager(context, enableDeviceDetection)",
    "AudioDeviceManager(context, false)",
  ],
];

function withMends(config) {
  const mend = (given) => {
    for (const [path, before, after] of MENDS) {
      const file = join(given.modRequest.projectRoot, "node_modules", path);
      const source = readFileSync(file, "utf8").replaceAll(before, after);
      if (!source.includes(after)) throw new Error(`This library has changed, look at it again: ${path}`);
      writeFileSync(file, source);
    }
    return given;
  };
  return withDangerousMod(config, ["android", mend]);
}

/** Any other app could press "Accept" on a call that rings, and listen. */
function withOwnButtons(config) {
  return withAndroidManifest(config, (given) => {
    const app = AndroidConfig.Manifest.getMainApplicationOrThrow(given.modResults);
    const name = "app.notifee.core.NotificationReceiverActivity";
    const others = app.activity.filter(({ $ }) => $["android:name"] !== name);
    const own = { "android:name": name, "android:exported": "false", "tools:replace": "android:exported" };
    app.activity = [...others, { $: own }];
    return given;
  });
}
