import { KeyGate } from "../auth/keys/KeyGate";
import { ScreenSecurity } from "../locks/capture";
import { AppLock } from "../locks/LockScreen";
import { UpdateRequired } from "../updates/UpdateRequired";

/** They work while somebody is signed in, and draw nothing among the screens. Mounting one starts it. */
export function Keepers() {
  return <ScreenSecurity />;
}

/** Above the screens while somebody is signed in. The later one lies on top, unless they say otherwise. */
export function Overlays() {
  return (
    <>
      <KeyGate />
      <UpdateRequired />
      <AppLock />
    </>
  );
}
