import { createContext } from "react";

/** Whether the frame around lies on its side, with the controls in a column. */
export const SidewaysContext = createContext(false);
