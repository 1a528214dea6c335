import { composeSession } from "../composeSession";
import { EditorPage } from "../EditorPage";
import { Composer } from "./Composer";

/** Where photos and videos are looked over before they go into a chat. */
export function MediaComposeScreen() {
  return <EditorPage find={composeSession} Editor={Composer} backgroundColor="#000000" />;
}
