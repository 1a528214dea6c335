/*
 * Turns a text into styled lines and blocks, or into one plain Text when there is nothing to
 * format. The parsed blocks go to FormattedText, which makes one TextLine for each and wraps it by
 * the block's type. FormattedText also remembers which spoilers were uncovered, and hands the
 * lines a callback to uncover more. The colours are gathered into one look that lines and blocks
 * share.
 */
import { type ReactNode, useMemo, useState } from "react";
import { type StyleProp, StyleSheet, Text, type TextStyle, View } from "react-native";
import type { Mention } from "../model/content";
import type { Color } from "../ui/colors";
import { Fonts, Radius } from "../ui/theme";
import { formatRich, isPlainText, isSurelyPlain, type RichBlock } from "./formatRich";
import { TextLine, type TextLook } from "./TextLine";

interface LinkedTextProps {
  /** What spoilers stay uncovered for, where a list uses the view again for other texts. */
  id?: string;
  text: string;
  style?: StyleProp<TextStyle>;
  linkColor: Color;
  mentions?: Mention[];
  meId?: string;
  mentionColor?: Color;
  ownMentionBackground?: Color;
  codeBackground?: Color;
  quoteColor?: Color;
  spoilerColor?: Color;
  /** On what also takes a tap; the rest of the text leaves both to what is around it. */
  onLongPress?: () => void;
  /** In a list, arrow keys reach its links, not the Tab key. */
  isInList?: boolean;
  /** Goes on in the last line. */
  end?: ReactNode;
}

/**
 * One shared array: a new one as the default on each draw would make useMemo below parse the text
 * again each time.
 */
const NO_MENTIONS: Mention[] = [];

/** A text as people meant it: with styles, lists, quotes, links, mentions and spoilers. */
export function LinkedText({ id, text, mentions = NO_MENTIONS, ...props }: LinkedTextProps) {
  // A text that is surely plain skips the parser and goes on with no blocks.
  const blocks = useMemo(() => (isSurelyPlain(text) ? [] : formatRich(text, mentions)), [text, mentions]);
  if (isPlainText(blocks)) {
    return (
      <Text style={props.style}>
        {text}
        {props.end}
      </Text>
    );
  }
  // The key ties uncovered spoilers to the id: when a list uses the view again for another
  // message, they are covered again even if the texts are equal.
  return <FormattedText key={id} {...props} text={text} blocks={blocks} />;
}

interface FormattedTextProps extends Omit<LinkedTextProps, "id" | "mentions"> {
  /**
   * Have to be parsed from the same `text`, since uncovered spoilers are remembered by that text
   * and applied to these runs.
   */
  blocks: RichBlock[];
}

function FormattedText({ text, blocks, style, onLongPress, isInList, end, ...colors }: FormattedTextProps) {
  const look = useTextLook(colors);
  const [shown, setShown] = useState({ text, spoilers: new Set<number>() });
  // What an edit hides may be something else.
  const shownSpoilers = shown.text === text ? shown.spoilers : NONE;
  // With 1 uncovered, a call with [2, 3] leaves 1, 2 and 3 uncovered. A new Set is made each time,
  // since React would not see a change inside the old one. After an edit it starts from NONE, so
  // old numbers are not carried over.
  const showSpoilers = (spoilers: number[]) =>
    setShown({ text, spoilers: new Set([...shownSpoilers, ...spoilers]) });

  // One line for each block, at the same index, which is how they are paired again below. `end`
  // goes to the last one alone.
  const lines = blocks.map(({ runs }, index) => (
    <TextLine
      key={runs[0]?.start ?? "empty"}
      runs={runs}
      style={style}
      look={look}
      inCode={blocks[index].type === "code"}
      shownSpoilers={shownSpoilers}
      onReveal={showSpoilers}
      onLongPress={onLongPress}
      isInList={isInList}
      end={index === blocks.length - 1 ? end : undefined}
    />
  ));
  // A single block of running text needs no wrapper. A single quote, list item or piece of code
  // goes on, as Block draws its bar, mark or background.
  if (blocks.length === 1 && blocks[0].type === "text") return lines[0];
  return (
    <View style={styles.blocks}>
      {blocks.map((block, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a block is known by its place alone
        <Block key={`${index}-${block.type}`} block={block} style={style} look={look}>
          {lines[index]}
        </Block>
      ))}
    </View>
  );
}

const NONE: ReadonlySet<number> = new Set();

interface BlockProps {
  block: RichBlock;
  style?: StyleProp<TextStyle>;
  look: TextLook;
  children: ReactNode;
}

/**
 * Puts around a line what its type needs; the styled words themselves are already in children.
 */
function Block({ block: { type, prefix }, style, look, children }: BlockProps) {
  switch (type) {
    case "quote":
      return <View style={[styles.quote, { borderLeftColor: look.quote }]}>{children}</View>;
    // A bullet has a fixed mark, while a number comes from the text: a prefix of "2. " is shown as
    // "2.", since the row's gap makes the space.
    case "bullet":
    case "numbered":
      return (
        <View style={styles.item}>
          <Text style={[style, type === "bullet" && styles.bullet]}>
            {type === "bullet" ? "•" : prefix?.trim()}
          </Text>
          <View style={styles.itemText}>{children}</View>
        </View>
      );
    case "code":
      return <View style={[styles.code, { backgroundColor: look.code }]}>{children}</View>;
    case "text":
      return children;
  }
}

type Colors = Pick<
  LinkedTextProps,
  | "linkColor"
  | "mentionColor"
  | "ownMentionBackground"
  | "codeBackground"
  | "quoteColor"
  | "spoilerColor"
  | "meId"
>;

/**
 * Mentions, quotes and spoilers take the link's colour unless they have their own.
 * ownMentionBackground has no default and may stay undefined.
 */
function useTextLook(colors: Colors): TextLook {
  const { linkColor, meId, ownMentionBackground, codeBackground = "rgba(127,127,127,0.2)" } = colors;
  const { mentionColor = linkColor, quoteColor = linkColor, spoilerColor = linkColor } = colors;
  // Keeps the same look object while no colour changes, so the lines are not handed a new one on
  // each draw.
  return useMemo(
    () => ({
      meId,
      link: linkColor,
      mention: mentionColor,
      ownMention: ownMentionBackground,
      code: codeBackground,
      quote: quoteColor,
      spoiler: spoilerColor,
    }),
    [meId, linkColor, mentionColor, ownMentionBackground, codeBackground, quoteColor, spoilerColor],
  );
}

/**
 * flexShrink lets the words of a list item wrap beside their mark instead of running out of the
 * row.
 */
const styles = StyleSheet.create({
  blocks: { gap: 2 },
  quote: { borderLeftWidth: 3, paddingLeft: 8 },
  item: { flexDirection: "row", gap: 6 },
  itemText: { flexShrink: 1 },
  bullet: { fontFamily: Fonts.bold },
  code: { borderRadius: Radius.xs, paddingHorizontal: 8, paddingVertical: 6 },
});
