import type { AppRun } from "../machine/AppRun";
import { type View, WINDOW } from "../machine/Screen";

/** Of `Node.compareDocumentPosition`. */
const [APART, INSIDE] = [1, 16];

/** What the script asks of views that it has drawn. */
export const views = ({ screen }: AppRun) => ({
  NativeDOMCxx: {
    getParentNode: ({ tag }: View) => screen.parentOf(tag)?.handle ?? null,
    getBoundingClientRect: () => [0, 0, WINDOW.width, WINDOW.height],
    compareDocumentPosition({ tag }: View, other: View) {
      let around = screen.parentOf(other.tag);
      while (around && around.tag !== tag) around = screen.parentOf(around.tag);
      return around ? INSIDE : APART;
    },
  },
});
