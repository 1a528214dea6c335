export { ChatsScreen as default } from "../../../shell/ChatsScreen";
