export { ArchivedScreen as default } from "../chats/ArchivedScreen";
