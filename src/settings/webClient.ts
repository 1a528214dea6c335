import { DEFAULT_API_URL } from "../foundation/serverAddress";

/** Where a computer opens the app, as people type it. */
export const WEB_CLIENT = `${DEFAULT_API_URL.replace(/^https?:\/\//, "")}/web`;
