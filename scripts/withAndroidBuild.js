const { readFileSync, writeFileSync } = require("node:fs");
const { join } = require("node:path");
const {
  AndroidConfig,
  withAndroidManifest,
  withAppBuildGradle,
  withDangerousMod,
  withGradleProperties,
} = require("expo/config-plugins");

/** What the Android project needs to be built and to start with all of its libraries. */
module.exports = (config) => withSettings(withReleaseRules(withoutMp3(withOwnBackupRule(config))));

const SETTINGS = {
  // By default, two libraries that share a name stop the build, also those that other libraries bring along.
  "android.uniquePackageNames": "false",
  // Some thirty libraries are built along, which the template's two gigabytes are few for.
  "org.gradle.jvmargs": "-Xmx4096m -XX:MaxMetaspaceSize=1024m",
};

function withSettings(config) {
  return withGradleProperties(config, (given) => {
    const others = given.modResults.filter(({ key }) => !(key in SETTINGS));
    const own = Object.entries(SETTINGS).map(([key, value]) => ({ type: "property", key, value }));
    given.modResults = [...others, ...own];
    return given;
  });
}

/**
 * Release builds drop or rename what is only looked up by its name. The native part of calls does that as soon as the app
 * starts, and ends it when something is gone. The last two are for passkeys before Android 14, and for maps: closed after
 * their drawing has ended, they would wait for it for ever.
 */
const KEPT_CLASSES = `
-keep class livekit.org.jni_zero.** { *; }
-dontwarn livekit.org.jni_zero.**
-dontwarn org.slf4j.impl.**
-dontwarn com.naman14.androidlame.**
-dontwarn javazoom.jl.**
-keep class androidx.credentials.playservices.** { *; }
-keepclassmembers class org.maplibre.android.maps.renderer.surfaceview.MapLibreSurfaceView { <fields>; }
`;

/**
 * Libraries tell the phone's log what they do: the words of a voice message, who calls. It goes along with each report of
 * a fault that the phone's owner sends to somebody.
 */
const SILENT_LIBRARIES = `
-assumenosideeffects class android.util.Log {
    public static int v(...);
    public static int d(...);
}
`;

function withReleaseRules(config) {
  const write = (given) => {
    const file = join(given.modRequest.platformProjectRoot, "app/proguard-rules.pro");
    appendOnce(file, KEPT_CLASSES);
    appendOnce(file, SILENT_LIBRARIES);
    return given;
  };
  return withDangerousMod(config, ["android", write]);
}

/** The video compressor can also read and write MP3, by code whose licences would bind the app. Nothing here uses it. */
const WITHOUT_MP3 = `
configurations.configureEach {
    exclude group: "com.github.kaushik-naik", module: "TAndroidLame"
    exclude group: "javazoom", module: "jlayer"
}
`;

function withoutMp3(config) {
  return withAppBuildGradle(config, (given) => {
    const { contents } = given.modResults;
    if (!contents.includes(WITHOUT_MP3)) given.modResults.contents = contents + WITHOUT_MP3;
    return given;
  });
}

/** Libraries may say otherwise about backups in their own manifests, and two answers stop the build. */
function withOwnBackupRule(config) {
  return withAndroidManifest(config, (given) => {
    const app = AndroidConfig.Manifest.getMainApplicationOrThrow(given.modResults);
    app.$["tools:replace"] = "android:allowBackup";
    return given;
  });
}

function appendOnce(file, lines) {
  const text = readFileSync(file, "utf8");
  if (!text.includes(lines)) writeFileSync(file, text + lines);
}
