export { ChatsLayout as default } from "../../../shell/ChatsLayout";
