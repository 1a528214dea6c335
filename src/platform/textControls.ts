import type { TextControls } from "./contracts";

export const textControls: TextControls = {
  link: () => ({ accessibilityRole: "link" }),
  cover: () => ({}),
};
