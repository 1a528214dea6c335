import { createContext } from "react";

/** False inside a screen that another one covers. Its live queries wait until it shows again. */
export const ScreenShown = createContext(true);
