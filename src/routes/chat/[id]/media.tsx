export { ChatMediaScreen as default } from "../../../chat-info/media/ChatMediaScreen";
