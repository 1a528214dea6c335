/*
 * Lays out the top of a card as a row: a picture handed in by the caller, and beside it a title of
 * at most two lines over a detail line, coloured by the bubble's look.
 */
import type { ReactNode } from "react";
import { StyleSheet, Text, View } from "react-native";
import { Fonts } from "../ui/theme";
import type { BubbleLook } from "./bubbleLook";

interface CardHeadProps {
  /** Before the words. */
  picture: ReactNode;
  title: string;
  detail: string;
  look: BubbleLook;
}

/** What a card is about. */
export function CardHead({ picture, title, detail, look }: CardHeadProps) {
  return (
    <View style={styles.head}>
      {picture}
      <View style={styles.words}>
        <Text numberOfLines={2} style={[styles.title, { color: look.text }]}>
          {title}
        </Text>
        <Text style={[styles.detail, { color: look.meta }]}>{detail}</Text>
      </View>
    </View>
  );
}

/**
 * The words take the width that the picture leaves, and minWidth 0 lets them shrink, so a long
 * title is cut rather than pushing the row wider.
 */
const styles = StyleSheet.create({
  head: { alignItems: "center", flexDirection: "row", gap: 10 },
  words: { flex: 1, minWidth: 0 },
  title: { fontFamily: Fonts.bold, fontSize: 16, lineHeight: 21 },
  detail: { fontFamily: Fonts.medium, fontSize: 13, lineHeight: 17 },
});
