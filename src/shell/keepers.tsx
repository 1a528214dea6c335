import { KeyGate } from "../auth/KeyGate";
import { ScreenSecurity } from "./capture";
import { AppLock } from "./LockScreen";
import { UpdateRequired } from "./UpdateRequired";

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
