export { TabsLayout as default } from "../../shell/TabsLayout";

/** Who has just signed in begins there. */
export const unstable_settings = { anchor: "chats" };
