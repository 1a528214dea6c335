// npm run android: writes the native project, builds it and starts it on a connected phone or emulator.
import { ensureInstalled, projectNode, run } from "./toolchain.mjs";

if (!process.env.ANDROID_HOME) {
  console.error("Building for Android needs its SDK: install it and set ANDROID_HOME.");
  process.exit(1);
}
await ensureInstalled();
await run(projectNode(), ["node_modules/expo/bin/cli", "run:android", ...process.argv.slice(2)]).catch(
  (error) => {
    console.error(error.message);
    process.exitCode = 1;
  },
);
