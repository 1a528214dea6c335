/*
 * Holds what runs next to the screens for a signed-in account, in two groups: Keepers, which do
 * their work by being mounted, and Overlays, which can cover the screens. A third set, for windows
 * of their own, is handed to the layers when this module is first imported. LockedCall is placed
 * inside each cover, so a call has its place there too.
 */
import { useAuthStore } from "../auth/authStore";
import { KeyGate } from "../auth/keys/KeyGate";
import { CallPagePause } from "../call-ui/CallPagePause";
import { CallPictureInPicture } from "../call-ui/floating/CallPictureInPicture";
import { FloatingCall } from "../call-ui/floating/FloatingCall";
import { IncomingCall } from "../call-ui/incoming/IncomingCall";
import { IncomingCallSheet } from "../call-ui/incoming/IncomingCallSheet";
import { LockedCall } from "../call-ui/locked/LockedCall";
import { AppOpenKeeper } from "../calls/phone/AppOpenKeeper";
import { CallServiceKeeper } from "../calls/phone/CallServiceKeeper";
import { CallSessionHost } from "../calls/session/CallSessionHost";
import { LiveLocationKeeper } from "../location/sharing/LiveLocationKeeper";
import { ScreenSecurity } from "../locks/capture";
import { AppLock, LockScreen } from "../locks/LockScreen";
import { CameraKeeper } from "../media-edit/CameraKeeper";
import { NotificationKeepers } from "../notifications/NotificationKeepers";
import { WhitePaper } from "../platform/WhitePaper";
import { setWindowLayers } from "../ui/layers";
import { UpdateRequired } from "../updates/UpdateRequired";

/** They work while somebody is signed in, and draw nothing among the screens. Mounting one starts it. */
export function Keepers() {
  // The id serves as key, so a change of account unmounts these keepers and mounts new ones, with
  // no state carried over. The words before it keep the keys of siblings apart. Those without a
  // key stay mounted through such a change.
  const meId = useAuthStore(({ me }) => me?.id);
  return (
    <>
      <ScreenSecurity />
      {meId && <NotificationKeepers key={meId} meId={meId} />}
      {meId && <CallSessionHost key={`calls of ${meId}`} />}
      {meId && <LiveLocationKeeper key={`places of ${meId}`} meId={meId} />}
      {meId && <CameraKeeper key={`camera of ${meId}`} />}
      <WhitePaper />
      <CallServiceKeeper />
      <AppOpenKeeper />
    </>
  );
}

// Registered on import and not in a component, so it is done once and needs no cleanup. With
// isAboveCall the sheet for an incoming call is left out, while both covers stay.
setWindowLayers(({ isAboveCall }) => (
  <>
    {!isAboveCall && <IncomingCallSheet />}
    <UpdateRequired>
      <LockedCall />
    </UpdateRequired>
    <LockScreen>
      <LockedCall />
    </LockScreen>
  </>
));

/** Above the screens while somebody is signed in; `layers.tsx` says which is seen. */
export function Overlays() {
  // Order matters: later siblings are drawn over earlier ones unless a style or a native layer
  // says otherwise, so AppLock comes last.
  return (
    <>
      <CallPagePause />
      <FloatingCall />
      <CallPictureInPicture />
      <IncomingCall />
      <KeyGate>
        <LockedCall />
      </KeyGate>
      <UpdateRequired>
        <LockedCall />
      </UpdateRequired>
      <AppLock>
        <LockedCall />
      </AppLock>
    </>
  );
}
