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
  /** Without showing it. */
  const add = (work: Omit<Session, "id">) => {
    const session = { ...work, id: uuidv7() } as Session;
    const hasSent = new Promise<boolean>((settle) => sessions.set(session.id, { session, settle }));
    return { session, hasSent };
  };
  const show = ({ id }: Session) => router.push({ pathname, params: { session: id } });
  return {
    add,
    show,
    open(work: Omit<Session, "id">): Promise<boolean> {
      const { session, hasSent } = add(work);
      show(session);
      return hasSent;
    },
    find: (id: string | undefined): Session | null => sessions.get(id ?? "")?.session ?? null,
    /** Once; later calls do nothing. */
    close(id: string, hasSent: boolean) {
      const open = sessions.get(id);
      sessions.delete(id);
      open?.settle(hasSent);
    },
  };
}
