import { Share } from "react-native";
import type { Sharing } from "./contracts";

export const sharing: Sharing = {
  async text(message) {
    // Fails when another sheet is still up. There is nothing to undo.
    await Share.share({ message }).catch(() => {});
    return { isCopied: false };
  },
};
