export { MediaScreen as default } from "../../../chat-info/media/MediaScreen";
