import { router } from "expo-router";
import { closeWindows } from "../ui/layers";

const pageOf = (id: string) => ({ pathname: "/call/[id]", params: { id } }) as const;

/** A call must be seen at once. */
export const callPages = {
  open(conversationId: string) {
    closeWindows();
    router.push(pageOf(conversationId));
  },
  /** Closes what lies above it. */
  backTo(conversationId: string) {
    closeWindows();
    router.dismissTo(pageOf(conversationId));
  },
};
