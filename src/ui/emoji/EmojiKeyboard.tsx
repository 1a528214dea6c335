/*
 * Shows an emoji picker: a search field, a list of titled lines and a bar of tabs that jump to a
 * section. The query decides on the sections, the measured width on how they are cut into lines,
 * and the lines on offsets worked out in advance. Scrolling, jumping and the marked tab all rely
 * on those offsets. Picks from the grid and from the tone strip take the same path: stored as
 * recent, strip closed, parent told.
 */
import { type ComponentRef, useMemo, useRef, useState } from "react";
import { FlatList, StyleSheet, View } from "react-native";
import { msg, t } from "../../foundation/i18n";
import { usePrefsStore } from "../../foundation/prefs";
import { EdgeScroll } from "../EdgeScroll";
import { Icon } from "../Icon";
import { PressableScale } from "../PressableScale";
import { SheetScroll } from "../Sheet";
import { ThemedText } from "../Text";
import { TextField } from "../TextField";
import { Fonts, Radius, Spacing, useTheme } from "../theme";
import { useChipInView } from "../useChipInView";
import { EMOJI_CELL, EmojiButton, ToneChoice } from "./EmojiButtons";
import {
  type EmojiRecord,
  type EmojiSection,
  findEmoji,
  recentRecords,
  SECTIONS,
  untoned,
  withRecentEmoji,
} from "./emojiData";
import { spanishWords } from "./emojiNames";

interface EmojiKeyboardProps {
  /** Marked as chosen, in whatever tone. */
  selected: string[];
  onPick: (emoji: string) => void;
}

/**
 * The section is an index into the sections now shown, not an id. It leads from a line to its tab
 * and from a tab to its first line.
 */
type Line = { section: number; title: string } | { section: number; emoji: EmojiRecord[] };

const TITLE_HEIGHT = 32;
const PADDING = Spacing.three;

/** Loaded when it is first needed: it brings the names of all emoji along. */
export default function EmojiKeyboard({ selected, onPick }: EmojiKeyboardProps) {
  // Stays 0 until the first layout; the list waits for it, since the columns depend on it.
  const [width, setWidth] = useState(0);
  const [query, setQuery] = useState("");
  // While set, the tone strip stands in place of the search field; the query is kept.
  const [toned, setToned] = useState<EmojiRecord | null>(null);
  const [current, setCurrent] = useState(0);
  const list = useRef<ComponentRef<typeof FlatList<Line>>>(null);

  const sections = useSections(query);
  const room = width - 2 * PADDING;
  // At least 1, also before the width is known: with 0 the loop in linesOf would never end. A room
  // of 358 holds floor(358 / 46) = 7 columns, and the 36 left over make 6 gaps of 6.
  const columns = Math.max(1, Math.floor(room / EMOJI_CELL));
  const gap = columns > 1 ? (room - columns * EMOJI_CELL) / (columns - 1) : 0;
  const lines = useMemo(() => linesOf(sections, columns), [sections, columns]);
  const offsets = useMemo(() => offsetsOf(lines), [lines]);
  // Tones are taken off here and again at the look-up, so a chosen emoji with a tone marks its
  // cell whatever tone that cell shows.
  const marked = useMemo(() => new Set(selected.map(untoned)), [selected]);

  const pick = (emoji: string) => {
    // Read at the moment of the pick, so the new list builds on what is stored now and not on what
    // an earlier render saw.
    const { recentEmoji, set } = usePrefsStore.getState();
    set({ recentEmoji: withRecentEmoji(recentEmoji, emoji) });
    setToned(null);
    onPick(emoji);
  };
  const showSection = (index: number) => {
    // The first line of a section is its title, if it has one. The jump is not animated, as
    // onScroll would otherwise mark the sections passed on the way.
    const line = lines.findIndex(({ section }) => section === index);
    list.current?.scrollToOffset({ offset: offsets[line], animated: false });
    setCurrent(index);
  };

  return (
    <View style={styles.keyboard} onLayout={({ nativeEvent }) => setWidth(nativeEvent.layout.width)}>
      {toned ? (
        <ToneChoice emoji={toned.emoji} onPick={pick} onClose={() => setToned(null)} />
      ) : (
        <TextField
          icon="search"
          accessibilityLabel={t("Search")}
          placeholder={t("Search")}
          autoCorrect={false}
          value={query}
          onChangeText={setQuery}
        />
      )}
      {width > 0 && (
        <SheetScroll>
          <FlatList
            ref={list}
            data={lines}
            keyExtractor={(_, index) => String(index)}
            getItemLayout={(_, index) => ({ index, offset: offsets[index], length: heightOf(lines[index]) })}
            renderItem={({ item }) => (
              <EmojiLine line={item} gap={gap} marked={marked} onPick={pick} onTones={setToned} />
            )}
            initialNumToRender={8}
            windowSize={5}
            keyboardShouldPersistTaps="handled"
            scrollEventThrottle={64}
            onScroll={({ nativeEvent }) => {
              const top = nativeEvent.contentOffset.y;
              // The last line that starts at or above the top edge. The 1 forgives a position
              // reported slightly low: with lines at 0, 32 and 78, a top of 77.6 already means the
              // third. Pulled down past the beginning, no line matches, and the first section is
              // taken.
              const line = offsets.findLastIndex((offset) => offset <= top + 1);
              setCurrent(lines[line]?.section ?? 0);
            }}
            ListEmptyComponent={
              <ThemedText secondary style={styles.nothing}>
                {t("No emoji found")}
              </ThemedText>
            }
          />
        </SheetScroll>
      )}
      {query === "" && <SectionBar sections={sections} current={current} onPress={showSection} />}
    </View>
  );
}

/** What was picked lately stays in its place while the keyboard is open, or it would run from under the finger. */
function useSections(query: string): EmojiSection[] {
  // The initial function runs on the first render only; later picks are stored but show up here
  // when the keyboard is next mounted.
  const [recent] = useState(() => recentRecords(usePrefsStore.getState().recentEmoji));
  return useMemo(() => {
    // Spaces alone count as no query. Hits form one section with an empty label, so it gets no
    // title line; without hits there are no sections, and the list shows its empty text.
    if (query.trim() !== "") {
      const emoji = findEmoji(query, spanishWords);
      return emoji.length > 0 ? [{ id: "found", label: "", icon: "search", emoji }] : [];
    }
    const used: EmojiSection = {
      id: "recent",
      label: msg("Recently used"),
      icon: "time-outline",
      emoji: recent,
    };
    // With recent emoji the indexes of all SECTIONS move up by one, so an index has meaning only
    // together with this array.
    return recent.length > 0 ? [used, ...SECTIONS] : SECTIONS;
  }, [query, recent]);
}

function linesOf(sections: EmojiSection[], columns: number): Line[] {
  return sections.flatMap(({ label, emoji }, section) => {
    const lines: Line[] = label ? [{ section, title: label }] : [];
    // Each section starts on a new line, so its last one may be short: 20 emoji in 7 columns give
    // 7, 7 and 6.
    for (let start = 0; start < emoji.length; start += columns) {
      lines.push({ section, emoji: emoji.slice(start, start + columns) });
    }
    return lines;
  });
}

/**
 * Has to agree with the heights in the title and line styles. The list takes these numbers as they
 * are and does not measure, so a difference would add up with each line.
 */
function heightOf(line: Line): number {
  return "title" in line ? TITLE_HEIGHT : EMOJI_CELL;
}

/**
 * Each offset is the sum of the heights before it: a title and two lines of emoji give 0, 32 and
 * 78.
 */
function offsetsOf(lines: Line[]): number[] {
  let end = 0;
  return lines.map((line) => {
    const start = end;
    end += heightOf(line);
    return start;
  });
}

interface EmojiLineProps {
  line: Line;
  /** Between two emoji, so that full lines reach from side to side. */
  gap: number;
  marked: ReadonlySet<string>;
  onPick: (emoji: string) => void;
  onTones: (record: EmojiRecord) => void;
}

function EmojiLine({ line, gap, marked, onPick, onTones }: EmojiLineProps) {
  if ("title" in line) {
    return (
      <ThemedText accessibilityRole="header" secondary style={styles.title}>
        {t(line.title)}
      </ThemedText>
    );
  }
  // A short line gets the same gap as a full one, so its emoji stand exactly under those above.
  return (
    <View style={[styles.line, { gap }]}>
      {line.emoji.map((record) => (
        <EmojiButton
          key={record.emoji}
          record={record}
          isMarked={marked.has(untoned(record.emoji))}
          onPick={onPick}
          onTones={onTones}
        />
      ))}
    </View>
  );
}

interface SectionBarProps {
  sections: EmojiSection[];
  current: number;
  onPress: (index: number) => void;
}

/**
 * Tabs count sections the same way as the lines do, so the index of a pressed tab can go straight
 * to showSection.
 */
function SectionBar({ sections, current, onPress }: SectionBarProps) {
  const theme = useTheme();
  const { scrollProps, chipProps } = useChipInView(sections[current]?.id);
  return (
    <EdgeScroll {...scrollProps} accessibilityRole="tablist" inset={PADDING} style={styles.bar}>
      {sections.map(({ id, label, icon }, index) => {
        const isCurrent = index === current;
        return (
          <PressableScale
            key={id}
            {...chipProps(id)}
            accessibilityRole="tab"
            accessibilityLabel={t(label)}
            aria-selected={isCurrent}
            onPress={() => onPress(index)}
            style={[styles.tab, isCurrent && { backgroundColor: theme.accentSoft }]}
          >
            <Icon name={icon} size={20} color={isCurrent ? theme.accent : theme.textTertiary} />
          </PressableScale>
        );
      })}
    </EdgeScroll>
  );
}

const styles = StyleSheet.create({
  keyboard: { flex: 1, gap: Spacing.two, paddingHorizontal: PADDING },
  title: { fontFamily: Fonts.semibold, fontSize: 13, height: TITLE_HEIGHT, lineHeight: TITLE_HEIGHT },
  line: { flexDirection: "row", height: EMOJI_CELL },
  nothing: { padding: Spacing.four, textAlign: "center" },
  bar: { flexShrink: 0 },
  tab: { alignItems: "center", borderRadius: Radius.md, height: 44, justifyContent: "center", width: 44 },
});
