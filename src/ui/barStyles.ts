import type { BarStyle } from "../platform/contracts";
import { navigationBar } from "../platform/navigationBar";

/** One request each for the app and for the screens that want another look. Known by identity, not by style. */
interface BarRequest {
  style: BarStyle;
}

/** Screens stay mounted under others: the newest request wins. */
const requests: BarRequest[] = [];
let isUpdating = false;
let shownStyle: BarStyle | null = null;

export function holdBarStyle(request: BarRequest) {
  if (requests.length === 0) shownStyle = null; // a new window has a look of its own
  requests.push(request);
  updateBarStyle();
}

export function releaseBarStyle(request: BarRequest) {
  const index = requests.indexOf(request);
  if (index >= 0) requests.splice(index, 1);
  updateBarStyle();
}

/** After a change of a request in place. Many changes at once, as when screens switch, are one for the phone. */
export function updateBarStyle() {
  if (isUpdating) return;
  isUpdating = true;
  setTimeout(show, 0);
}

function show() {
  isUpdating = false;
  const style = requests.at(-1)?.style ?? null;
  if (style === shownStyle) return;
  shownStyle = style;
  if (style) navigationBar.setStyle(style);
}
