import { useWindowDimensions } from "react-native";
import { device } from "../platform/device";

/** From this width on, the browser shows the list and the chat side by side. */
export const DESKTOP_MIN_WIDTH = 900;

/** False on phones and tablets, however wide. */
export function useDesktop(): boolean {
  const { width } = useWindowDimensions();
  return device.platform === "web" && width >= DESKTOP_MIN_WIDTH;
}
