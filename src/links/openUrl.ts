import { router } from "expo-router";
import { Linking } from "react-native";
import { normalizeUrl } from "../model/textLinks";
import { redirectSystemPath } from "./deepLinks";

/** Follows a link as it stands in a text. */
export function openUrl(link: string) {
  const path = redirectSystemPath({ path: link });
  if (path !== link) {
    router.navigate(path); // one of the app's own, to a call or a group
    return;
  }
  // Nothing on this device may open it.
  Linking.openURL(normalizeUrl(link)).catch(() => {});
}
