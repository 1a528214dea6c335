import type { ReactNode } from "react";
import type { StyleProp, ViewStyle } from "react-native";
import type { Color } from "../../ui/colors";

export interface OptionSurfaceProps {
  label: string;
  isChosen: boolean;
  /** Without it, there is no voting any more. */
  onPress?: () => void;
  onHold: () => void;
  style: StyleProp<ViewStyle>;
  children: ReactNode;
}

export interface VoteBarProps {
  /** Of the row's width; 0 to 1. */
  share: number;
  color: Color;
}
