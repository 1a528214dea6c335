import type { ScreenReader } from "./contracts";

let liveRegion: HTMLElement | null = null;

export const screenReader: ScreenReader = {
  announce(text) {
    const region = liveRegion ?? createRegion();
    // Emptied first: the same text twice is no change, and would not be read again.
    region.textContent = "";
    setTimeout(() => {
      region.textContent = text;
    }, 50);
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
