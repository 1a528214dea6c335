import { Text, type TextProps, type TextStyle, View, type ViewProps } from "react-native";
import type { Theme, ThemeColor } from "./colors";
import { Fonts, useTheme } from "./theme";

export const TypeScale = {
  display: { fontFamily: Fonts.display, fontSize: 30, lineHeight: 36, letterSpacing: -1 },
  title: { fontFamily: Fonts.display, fontSize: 24, lineHeight: 30, letterSpacing: -0.8 },
  heading: { fontFamily: Fonts.semibold, fontSize: 22, lineHeight: 28, letterSpacing: -0.2 },
  subtitle: { fontFamily: Fonts.semibold, fontSize: 17, lineHeight: 22 },
  body: { fontFamily: Fonts.regular, fontSize: 16, lineHeight: 22 },
  bodyStrong: { fontFamily: Fonts.semibold, fontSize: 16, lineHeight: 22 },
  small: { fontFamily: Fonts.regular, fontSize: 13, lineHeight: 18 },
  caption: { fontFamily: Fonts.medium, fontSize: 12, lineHeight: 16, letterSpacing: 0.2 },
  link: { fontFamily: Fonts.medium, fontSize: 16, lineHeight: 22 },
  mono: { fontFamily: Fonts.mono, fontSize: 14, lineHeight: 20 },
} satisfies Record<string, TextStyle>;

export type TextType = keyof typeof TypeScale;

interface ThemedTextProps extends TextProps {
  type?: TextType;
  secondary?: boolean;
  tertiary?: boolean;
}

export function ThemedText({ type = "body", secondary, tertiary, style, ...text }: ThemedTextProps) {
  const theme = useTheme();
  const color = theme[colorOf(type, secondary, tertiary)];
  return <Text {...text} style={[TypeScale[type], { color }, style]} />;
}

interface ThemedViewProps extends ViewProps {
  variant?: ThemeColor;
}

export function ThemedView({ variant = "background", style, ...view }: ThemedViewProps) {
  const theme = useTheme();
  return <View {...view} style={[{ backgroundColor: theme[variant] }, style]} />;
}

function colorOf(type: TextType, secondary?: boolean, tertiary?: boolean): keyof Theme {
  if (type === "link") return "accent";
  if (tertiary) return "textTertiary";
  return secondary ? "textSecondary" : "text";
}
