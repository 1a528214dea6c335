import type { CallAccess, Permission } from "./contracts";

export const callAccess: CallAccess = {
  microphone: permissionFor("microphone", { audio: true }),
  camera: permissionFor("camera", { video: true }),
};

/** Browsers ask when it is first used, so it is used for a moment. */
function permissionFor(name: string, wanted: MediaStreamConstraints): Permission {
  return {
    async read() {
      // Firefox doesn't know these names.
      const known = await navigator.permissions.query({ name: name as PermissionName }).catch(() => null);
      return { granted: known?.state === "granted" };
    },
    async request() {
      try {
        const stream = await navigator.mediaDevices.getUserMedia(wanted);
        for (const track of stream.getTracks()) track.stop();
        return { granted: true };
      } catch {
        return { granted: false }; // refused, or there is none
      }
    },
  };
}
