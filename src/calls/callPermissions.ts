import { t } from "../foundation/i18n";
import type { CallKind } from "../model/enumerations";
import { appSettings } from "../platform/appSettings";
import { callAccess } from "../platform/callAccess";
import type { Permission } from "../platform/contracts";
import { appActive } from "../sync/backgroundPolicy";
import { ask } from "../ui/ask";
import { askIfNeeded } from "../ui/prompts";

/**
 * Before this phone starts, joins or answers a call. False without a microphone: whoever refused it is told how to change
 * that. Nobody needs a camera to take part.
 */
export async function ensureCallPermissions(kind: CallKind): Promise<false | { hasCamera: boolean }> {
  const { microphone, camera } = callAccess;
  if (!(await mayUse(microphone))) return explain();
  return { hasCamera: kind === "video" && (await mayUse(camera)) };
}

/** Asks nobody anything, as in the background. */
export async function microphoneAllowed(): Promise<boolean> {
  return callAccess.microphone.read().then(
    ({ granted }) => granted,
    () => false,
  );
}

/** In the background, the system shows no question. */
async function mayUse({ read, request }: Permission): Promise<boolean> {
  return (await (appActive() ? askIfNeeded(read, request) : read())).granted;
}

function explain(): false {
  const { open } = appSettings;
  const buttons = [
    { key: "later", label: t("Not now"), style: "cancel" as const },
    ...(open ? [{ key: "open", label: t("Open Settings") }] : []),
  ];
  const [title, message] = [t("Microphone needed"), t("Allow microphone access to make calls.")];
  void ask({ title, message, buttons }).then((answer) => {
    if (answer === "open") open?.();
  });
  return false;
}
