import type { ScreenReader } from "./contracts";

/** Browsers since 2025; the type checker does not know it yet. */
interface SpeakingPage extends Document {
  ariaNotify?(text: string): void;
}

const page: SpeakingPage = document;
let liveRegion: HTMLElement | null = null;

export const screenReader: ScreenReader = {
  announce(text) {
    if (page.ariaNotify) {
      page.ariaNotify(text);
      return;
    }
    const region = liveRegion ?? createRegion();
    region.textContent = text;
    // Read once, it must not be found again by someone who reads through the page.
    setTimeout(() => {
      region.textContent = "";
    }, 1000);
  },
};

function createRegion() {
  const region = document.createElement("div");
  region.setAttribute("role", "status");
  region.style.cssText = "position:fixed;width:1px;height:1px;overflow:hidden;clip-path:inset(50%)";
  document.body.append(region);
  liveRegion = region;
  return region;
}
