export { BrowserTabsLayout as default } from "../../shell/BrowserTabsLayout";

/** Who has just signed in begins there. */
export const unstable_settings = { anchor: "chats" };
