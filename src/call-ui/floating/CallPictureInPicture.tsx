import { Suspense } from "react";
import { useCallSession } from "../../calls/session/callSession";
import { lazyAhead } from "../../foundation/lazyAhead";
import { smallWindow } from "../../platform/smallWindow";

// Large, like everything that works with the media room.
const [PictureInPictureStage] = lazyAhead(() => import("./PictureInPictureStage"));

/** Shows a video call in place of the app while that is in the system's small window. */
export function CallPictureInPicture() {
  const session = useCallSession((store) => store.session);
  const room = useCallSession((store) => store.room);
  if (!smallWindow || !room || session?.phase !== "live") return null;
  const { conversationId } = session;
  return (
    <Suspense>
      <PictureInPictureStage key={conversationId} {...{ conversationId, room }} />
    </Suspense>
  );
}
