import { msg, t } from "../foundation/i18n";
import type { CallKind } from "../model/enumerations";
import { appSettings } from "../platform/appSettings";
import { callAccess } from "../platform/callAccess";
import { ask } from "../ui/ask";
import { askIfNeeded } from "../ui/prompts";

const MICROPHONE = {
  title: msg("Microphone needed"),
  message: msg("Allow microphone access to make calls."),
};
const CAMERA = { title: msg("Camera needed"), message: msg("Allow camera access to make video calls.") };

/** Before this phone starts, joins or answers a call. Whoever refused is told how to change that. */
export async function ensureCallPermissions(kind: CallKind): Promise<boolean> {
  const { microphone, camera } = callAccess;
  if (!(await askIfNeeded(microphone.read, microphone.request)).granted) return explain(MICROPHONE);
  if (kind === "voice") return true;
  return (await askIfNeeded(camera.read, camera.request)).granted || explain(CAMERA);
}

/** Asks nobody anything, as in the background. */
export async function microphoneAllowed(): Promise<boolean> {
  return callAccess.microphone.read().then(
    ({ granted }) => granted,
    () => false,
  );
}

function explain({ title, message }: { title: string; message: string }): false {
  const { open } = appSettings;
  const buttons = [
    { key: "later", label: t("Not now"), style: "cancel" as const },
    ...(open ? [{ key: "open", label: t("Open Settings") }] : []),
  ];
  void ask({ title: t(title), message: t(message), buttons }).then((answer) => {
    if (answer === "open") open?.();
  });
  return false;
}
