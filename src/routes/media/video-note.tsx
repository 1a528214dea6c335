export { VideoNoteScreen as default } from "../../media-view/recorder/VideoNoteScreen";
