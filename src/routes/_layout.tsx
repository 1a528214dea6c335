export { ErrorBoundary } from "../shell/ErrorBoundary";
export { RootLayout as default } from "../shell/RootLayout";

/** Under a page that a link or a notification opened: going back from there leads to the chats. */
export const unstable_settings = { anchor: "(tabs)" };
