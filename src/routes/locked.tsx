export { LockedChatsScreen as default } from "../chats/LockedChatsScreen";
