import { ThemedText } from "../../ui/Text";
import { Radius, useTheme } from "../../ui/theme";

interface QuotedMessageProps {
  text: string;
  lines: number;
  /** Shown here: toasts pass behind an open sheet. */
  problem: string | null;
}

/** The message that a sheet is about. */
export function QuotedMessage({ text, lines, problem }: QuotedMessageProps) {
  const theme = useTheme();
  return (
    <>
      <ThemedText
        numberOfLines={lines}
        style={{ backgroundColor: theme.surface, borderRadius: Radius.md, overflow: "hidden", padding: 12 }}
      >
        {text}
      </ThemedText>
      {problem && (
        <ThemedText type="small" accessibilityRole="alert" style={{ color: theme.danger }}>
          {problem}
        </ThemedText>
      )}
    </>
  );
}
