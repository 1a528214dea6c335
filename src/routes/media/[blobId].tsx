export { MediaViewer as default } from "../../media-view/MediaViewer";
