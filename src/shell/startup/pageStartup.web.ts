export { startUpPage } from "./startup";

/**
 * Never called: what is named here comes in this same file. Left to themselves, the pages that people see first come in
 * a hundred small ones, which cost a slow computer a quarter of a second at each start.
 */
export const firstPages = () => [
  require("../../routes/_layout"),
  require("../../routes/index"),
  require("../../routes/(tabs)/_layout"),
  require("../../routes/(tabs)/chats/_layout"),
  require("../../routes/(tabs)/chats/index"),
  require("../../routes/(auth)/_layout"),
  require("../../routes/(auth)/welcome"),
  require("../../routes/(auth)/login"),
  require("../../routes/(auth)/register"),
];
