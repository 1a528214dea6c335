import type { ComponentType } from "react";
import { Avatars } from "./Avatars";
import { Buttons } from "./Buttons";
import { Colours } from "./Colours";
import { Controls } from "./Controls";
import { Dates } from "./Dates";
import { Fields } from "./Fields";
import { IconButtons } from "./IconButtons";
import { Messages } from "./Messages";
import { Overlays } from "./Overlays";
import { EmptyStates, Pictures } from "./Pictures";
import { Texts } from "./Texts";

/** In the order of the page. */
export const groups: { title: string; Group: ComponentType }[] = [
  { title: "Colours", Group: Colours },
  { title: "Texts", Group: Texts },
  { title: "Buttons", Group: Buttons },
  { title: "Icon buttons", Group: IconButtons },
  { title: "Text fields", Group: Fields },
  { title: "Avatars", Group: Avatars },
  { title: "Small controls", Group: Controls },
  { title: "Days and times", Group: Dates },
  { title: "Sheets, dialogs, toasts", Group: Overlays },
  { title: "Messages", Group: Messages },
  { title: "Empty states", Group: EmptyStates },
  { title: "Pictures", Group: Pictures },
];
