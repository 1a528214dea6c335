import { EditorPage } from "../../media-edit/EditorPage";
import { videoNoteSession } from "../../media-edit/videoNoteSession";
import { Brand } from "../../ui/theme";
import { Recorder } from "./Recorder";

export function VideoNoteScreen() {
  return <EditorPage find={videoNoteSession} Editor={Recorder} backgroundColor={Brand.night} />;
}
