import type { ConnectionParts } from "../sync/connectionParts";

/** Phones are told by pushes. */
export const notifyInPage: ConnectionParts["attach"] = [];
