import type { NativeCrash } from "./contracts";

export async function takeNativeCrashes(): Promise<NativeCrash[]> {
  return [];
}
