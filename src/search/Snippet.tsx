import { StyleSheet, Text } from "react-native";
import type { Color } from "../ui/colors";
import { Fonts } from "../ui/theme";
import { splitMarked } from "./splitMarked";

interface SnippetProps {
  /** Stands before the excerpt, such as who wrote it. */
  lead?: string;
  /** With each match between U+0001 and U+0002. */
  text: string;
  color: Color;
  matchColor: Color;
}

/** An excerpt of a message, in which the found words stand out. */
export function Snippet({ lead, text, color, matchColor }: SnippetProps) {
  return (
    <Text numberOfLines={2} style={[styles.excerpt, { color }]}>
      {lead}
      {splitMarked(text).map((run, index) =>
        run.match ? (
          // biome-ignore lint/suspicious/noArrayIndexKey: an excerpt never changes by a run
          <Text key={index} style={[styles.match, { color: matchColor }]}>
            {run.text}
          </Text>
        ) : (
          run.text
        ),
      )}
    </Text>
  );
}

const styles = StyleSheet.create({
  excerpt: { fontFamily: Fonts.regular, fontSize: 14, lineHeight: 19 },
  match: { fontFamily: Fonts.semibold },
});
