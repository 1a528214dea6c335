import type { AppRun } from "../machine/AppRun";
import { type View, WINDOW } from "../machine/Screen";

/** What the script asks of views that it has drawn. */
export const views = ({ screen }: AppRun) => ({
  NativeDOMCxx: {
    getParentNode: ({ tag }: View) => screen.parentOf(tag)?.handle ?? null,
    getBoundingClientRect: () => [0, 0, WINDOW.width, WINDOW.height],
  },
});
