import { requireOptionalNativeModule } from "expo";
import type { NativeCrash } from "./contracts";

const collector = requireOptionalNativeModule<{ takeCrashes(): Promise<NativeCrash[]> }>(
  "TolvexCrashReports",
);

/** Crashes below the script since the last call. Builds without the native collector have none to give. */
export async function takeNativeCrashes(): Promise<NativeCrash[]> {
  return (await collector?.takeCrashes()) ?? [];
}
