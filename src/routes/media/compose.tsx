export { MediaComposeScreen as default } from "../../media-edit/compose/MediaComposeScreen";
