import type { TextControls } from "./contracts";

export const textControls: TextControls = {
  // A true link: its address can be copied, and opened in another tab.
  link(address) {
    const anchor = { href: address, hrefAttrs: { rel: "noopener noreferrer", target: "_blank" } };
    return { accessibilityRole: "link", ...anchor };
  },
  cover(label, onPress) {
    const keys = {
      onKeyDown(event: KeyboardEvent) {
        if (event.key === "Enter") onPress();
      },
    };
    // As a button it would become a box, which does not go on in the next line.
    return { role: "switch", "aria-checked": false, "aria-label": label, tabIndex: 0, ...keys };
  },
};
