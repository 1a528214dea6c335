import { router } from "expo-router";
import { ctx as routes } from "expo-router/_ctx";
import { closeWindows } from "../ui/layers";

const pageOf = (id: string) => ({ pathname: "/call/[id]", params: { id } }) as const;

/** A call must be seen at once. */
export const callPages = {
  /** By the router's own way: loaded otherwise, a browser would first show an empty page. */
  load: async () => void (await routes("./call/[id].tsx")),

  async open(conversationId: string) {
    closeWindows();
    await this.load().catch(() => {}); // the router asks again, and says what is wrong
    router.push(pageOf(conversationId));
  },
  /** Closes what lies above it. */
  backTo(conversationId: string) {
    closeWindows();
    router.dismissTo(pageOf(conversationId));
  },
  compareCode(userId: string) {
    router.navigate({ pathname: "/security/[userId]", params: { userId } });
  },
};
