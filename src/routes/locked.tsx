export { LockedChatsScreen as default } from "../chats/list/LockedChatsScreen";
