import { router } from "expo-router";
import { uuidv7 } from "../model/ids";

/**
 * Editors that cover the screen are routes, and a route can only carry texts. So what one works on waits here under an
 * id, and whoever opened it learns whether something was sent. It does not outlive the app.
 */
export function editorSessions<Session extends { id: string }>(
  pathname: "/media/compose" | "/media/video-note",
) {
  const sessions = new Map<string, { session: Session; settle: (hasSent: boolean) => void }>();
  return {
    open: (work: Omit<Session, "id">) =>
      new Promise<boolean>((settle) => {
        const id = uuidv7();
        sessions.set(id, { session: { ...work, id } as Session, settle });
        router.push({ pathname, params: { session: id } });
      }),
    find: (id: string | undefined): Session | null => sessions.get(id ?? "")?.session ?? null,
    /** Once; later calls do nothing. */
    close(id: string, hasSent: boolean) {
      const open = sessions.get(id);
      sessions.delete(id);
      open?.settle(hasSent);
    },
  };
}
