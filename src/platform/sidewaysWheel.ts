import type { ScrollSidewaysByWheel } from "./contracts";

export const scrollSidewaysByWheel: ScrollSidewaysByWheel = () => () => {}; // fingers do it
