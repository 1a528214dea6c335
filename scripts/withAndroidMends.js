const { writeFileSync } = require("node:fs");
const { AndroidConfig, withAndroidManifest, withDangerousMod } = require("expo/config-plugins");
const { MENDED_FILES, readMended } = require("./libraryMends.cjs");

/** Keeps libraries from what would stop the build, end the app or cost the phone's owner. */
module.exports = (config) => withOwnButtons(withMends(config));

function withMends(config) {
  const mend = (given) => {
    for (const path of MENDED_FILES) {
      const file = `${given.modRequest.projectRoot}/node_modules/${path}`;
      writeFileSync(file, readMended(file));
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
