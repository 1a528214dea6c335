import { KeyGate } from "../auth/keys/KeyGate";
import { ScreenSecurity } from "../locks/capture";
import { AppLock, LockScreen } from "../locks/LockScreen";
import { setWindowLayers } from "../ui/layers";
import { UpdateRequired } from "../updates/UpdateRequired";

/** They work while somebody is signed in, and draw nothing among the screens. Mounting one starts it. */
export function Keepers() {
  return <ScreenSecurity />;
}

setWindowLayers(() => (
  <>
    <UpdateRequired />
    <LockScreen />
  </>
));

/** Above the screens while somebody is signed in; `layers.tsx` says which is seen. */
export function Overlays() {
  return (
    <>
      <KeyGate />
      <UpdateRequired />
      <AppLock />
    </>
  );
}
