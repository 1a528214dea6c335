import type { Notifications, ShownNotification } from "./notificationContract";

type List = Pick<Notifications, "shown" | "show" | "dismiss">;

const LAG_MS = 2000;

/**
 * Android's list of notifications is a moment behind: of two messages in a row, the second would not find the first.
 * So what was just shown or dismissed here counts more than the list.
 */
export function withFreshList(system: List, now = Date.now): List {
  const fresh = new Map<string, { at: number; notification: ShownNotification | null }>();
  return {
    async shown() {
      for (const [id, { at }] of fresh) if (now() - at > LAG_MS) fresh.delete(id);
      const listed = (await system.shown()).filter(({ id }) => !fresh.has(id));
      return [...listed, ...[...fresh.values()].flatMap(({ notification }) => notification ?? [])];
    },
    async show(id, content) {
      await system.show(id, content);
      const notification = { id, title: content.title ?? null, data: content.data, shownAt: now() };
      fresh.delete(id);
      fresh.set(id, { at: now(), notification });
    },
    async dismiss(id) {
      await system.dismiss(id);
      fresh.set(id, { at: now(), notification: null });
    },
  };
}
