export { ArchivedScreen as default } from "../chats/list/ArchivedScreen";
