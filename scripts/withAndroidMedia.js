const { readFileSync, writeFileSync } = require("node:fs");
const { join } = require("node:path");
const { AndroidConfig, withAndroidManifest, withDangerousMod } = require("expo/config-plugins");

/** What the libraries for stickers and for the words of voice messages want in the Android project, and what not. */
module.exports = (config) => withQuietConverter(withoutRecorder(withVisionModels(config)));

/** Each library that finds things in pictures names its own models here, and two answers stop the build. */
const VISION_MODELS = {
  "android:name": "com.google.mlkit.vision.DEPENDENCIES",
  "android:value": "barcode_ui,subject_segment",
  "tools:replace": "android:value",
};

function withVisionModels(config) {
  return withApp(config, (app) => put(app, "meta-data", VISION_MODELS));
}

/** The converter of sounds also records, which nobody here uses it for. */
function withoutRecorder(config) {
  return withApp(config, (app) => {
    put(app, "service", { "android:name": `${CONVERTER}.AudioRecordingService`, "tools:node": "remove" });
    put(app, "receiver", { "android:name": `${CONVERTER}.RecordingActionReceiver`, "tools:node": "remove" });
  });
}

const CONVERTER = "net.siteed.audiostudio";
const CONVERTER_MODULE = `node_modules/@siteed/audio-studio/android/src/main/java/${CONVERTER.replaceAll(".", "/")}/AudioStudioModule.kt`;
const WATCHES_DEVICES = "AudioDeviceManager(context, enableDeviceDetection)";
const LEAVES_DEVICES = "AudioDeviceManager(context, false)";

/**
 * In an app that may use Bluetooth, it would put each device that connects into the sound of calls: music would stop,
 * and a call change to another headset.
 */
function withQuietConverter(config) {
  const mend = (given) => {
    const file = join(given.modRequest.projectRoot, CONVERTER_MODULE);
    const source = readFileSync(file, "utf8").replace(WATCHES_DEVICES, LEAVES_DEVICES);
    if (!source.includes(LEAVES_DEVICES)) throw new Error("The converter of sounds has changed: look again");
    writeFileSync(file, source);
    return given;
  };
  return withDangerousMod(config, ["android", mend]);
}

function withApp(config, change) {
  return withAndroidManifest(config, (given) => {
    change(AndroidConfig.Manifest.getMainApplicationOrThrow(given.modResults));
    return given;
  });
}

/** In place of an earlier one of that name. */
function put(app, kind, attributes) {
  const others = (app[kind] ?? []).filter(({ $ }) => $["android:name"] !== attributes["android:name"]);
  app[kind] = [...others, { $: attributes }];
}
