import { t } from "../foundation/i18n";
import { appState } from "../platform/appState";
import { toast } from "../ui/toast";

const SOON_MS = 500;

/**
 * A picker closes first and copies then, which takes a while for long videos and for what lies in a cloud. It opens no
 * second time meanwhile, so the person is told.
 */
export async function showCopying<Result>(picking: Promise<Result>): Promise<Result> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const stop = appState.onChange((phase) => {
    clearTimeout(timer);
    if (phase === "active") timer = setTimeout(() => toast(t("Preparing…")), SOON_MS);
  });
  try {
    return await picking;
  } finally {
    stop();
    clearTimeout(timer);
  }
}
