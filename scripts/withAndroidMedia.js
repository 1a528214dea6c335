const { AndroidConfig, withAndroidManifest } = require("expo/config-plugins");

/** What the libraries for stickers and for the words of voice messages want in the Android project, and what not. */
module.exports = (config) => withoutRecorder(withVisionModels(config));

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
