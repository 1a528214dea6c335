import type { TextStyle } from "react-native";
import type { Color } from "../ui/colors";
import { Fonts } from "../ui/theme";
import { MESSAGE_TEXT, scaledText, useBubbleStyle } from "./bubbleStyle";

const BASE = { ...MESSAGE_TEXT, fontFamily: Fonts.regular };

/** Of the words in a bubble, in the size that the person chose. */
export function useTextStyle(color: Color): TextStyle {
  return { ...BASE, ...scaledText(useBubbleStyle().textScale), color };
}
