import { File } from "expo-file-system";
import { shareAsync } from "expo-sharing";
import { Share } from "react-native";
import type { Sharing } from "./contracts";

export const sharing: Sharing = {
  async text(message) {
    // Fails when another sheet is still up. There is nothing to undo.
    await Share.share({ message }).catch(() => {});
    return { isCopied: false };
  },
  file: (address, { mime, title }) =>
    shareAsync(address, { mimeType: mime || undefined, dialogTitle: title }),
  open: (address, mime) =>
    new File(address).preview({ mimeType: mime || undefined }).then(
      () => true,
      () => false,
    ),
};
