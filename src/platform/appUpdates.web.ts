import { bundleIn } from "./bundleIn";
import type { AppUpdates } from "./contracts";

const running = bundleIn(
  [...document.scripts].map(({ src }) => new URL(src, location.href).pathname).join(" "),
);

/** A page only has to load again: its server has the newest version. */
export const appUpdates: AppUpdates = {
  installsBuilds: false,
  isEnabled: running !== null, // none while developing
  async isAvailable() {
    const page = await fetch("/", { cache: "no-store" });
    const newest = page.ok ? bundleIn(await page.text()) : null;
    return newest !== null && newest !== running;
  },
  download: async () => true,
  reload: async () => window.location.reload(),
};
