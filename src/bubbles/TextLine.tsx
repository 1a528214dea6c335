/*
 * Draws one block of rich text as a Text with a nested Text for each run. TextLine first works out
 * which spoilers are still covered, and both the look of the runs and what a screen reader hears
 * follow from that set. No state is kept here: uncovering is reported through onReveal, and a
 * spoiler opens once the owner passes a shownSpoilers set that contains its id.
 */
import type { ReactNode } from "react";
import {
  type GestureResponderEvent,
  type StyleProp,
  Text,
  type TextProps,
  type TextStyle,
} from "react-native";
import { t } from "../foundation/i18n";
import { openUrl } from "../links/openUrl";
import { mentionsMe } from "../model/mentions";
import { normalizeUrl } from "../model/textLinks";
import { ROW_FOCUS } from "../platform/RowKeys";
import { textControls } from "../platform/textControls";
import type { Color } from "../ui/colors";
import { Fonts } from "../ui/theme";
import type { RichRun } from "./formatRich";

export interface TextLook {
  meId?: string;
  link: Color;
  mention: Color;
  /** Behind a mention of the reader. */
  ownMention?: Color;
  code: Color;
  quote: Color;
  spoiler: Color;
}

interface TextLineProps {
  runs: RichRun[];
  style?: StyleProp<TextStyle>;
  look: TextLook;
  inCode: boolean;
  shownSpoilers: ReadonlySet<number>;
  /**
   * Gets one id from a tap on a covered run, or all covered ids of the line from the screen reader
   * action.
   */
  onReveal: (spoilers: number[]) => void;
  onLongPress?: () => void;
  isInList?: boolean;
  end?: ReactNode;
}

/** The runs of one block. */
export function TextLine(props: TextLineProps) {
  const { runs, style, shownSpoilers, onReveal, end } = props;
  // The ?? keeps a spoiler with id 0, which a truthiness test would drop. Runs with spoilers
  // undefined, 0, 0 and 2, where 2 is already shown, give a set holding just 0.
  const hidden = new Set(runs.flatMap(({ spoiler }) => spoiler ?? []).filter((id) => !shownSpoilers.has(id)));
  return (
    <Text style={style} {...(hidden.size > 0 && coveredLine(runs, hidden, () => onReveal([...hidden])))}>
      {runs.length === 0 && " "}
      {runs.map((run) => (
        <Run
          key={run.start}
          {...props}
          run={run}
          isHidden={run.spoiler !== undefined && hidden.has(run.spoiler)}
        />
      ))}
      {end}
    </Text>
  );
}

interface RunProps extends TextLineProps {
  run: RichRun;
  isHidden: boolean;
}

function Run({ run, isHidden, look, inCode, onReveal, onLongPress, isInList }: RunProps) {
  const { text, spoiler, url, mention } = run;
  const isAboutMe = mentionsMe(mention, look.meId);
  // Later entries win, so a cover hides the colours of a link or mention that would give away what
  // lies beneath.
  const style = [
    runStyle(run, look, inCode),
    isAboutMe && { backgroundColor: look.ownMention },
    isHidden && { backgroundColor: look.spoiler, color: UNSEEN },
  ];
  // Comes before the link branch on purpose of order: a covered link is not openable, and the
  // first tap merely uncovers it.
  if (isHidden && spoiler !== undefined) {
    const show = () => onReveal([spoiler]);
    return (
      <Text
        {...tappable(show, onLongPress)}
        {...textControls.cover(t("spoiler"), show)}
        {...(isInList && ROW_FOCUS)}
        style={style}
      >
        {text}
      </Text>
    );
  }
  const label = isAboutMe ? t("Mentions you") : undefined;
  if (url === undefined) {
    return (
      <Text accessibilityLabel={label} style={style}>
        {text}
      </Text>
    );
  }
  const open = (event: GestureResponderEvent) => {
    event.preventDefault(); // the browser would follow it as well
    openUrl(url);
  };
  return (
    <Text
      {...tappable(open, onLongPress)}
      {...textControls.link(normalizeUrl(url))}
      {...(isInList && ROW_FOCUS)}
      style={style}
    >
      {text}
    </Text>
  );
}

/** Transparent letters would not be drawn at all, and the line could come out differently. */
const UNSEEN = "#00000001";

/**
 * The long press sits on the same element as the press, so holding a link or a cover still reaches
 * the caller's handler.
 */
function tappable(onPress: TextProps["onPress"], onLongPress?: () => void): TextProps {
  return { onPress, onLongPress, suppressHighlighting: true };
}

/**
 * The order of the spreads decides conflicts. A bold mention takes the bold font, code takes the
 * mono font over both, and a link's colour replaces a mention's. Strike has to follow the link and
 * name both lines, because textDecorationLine is a single value and would otherwise lose the
 * underline.
 */
function runStyle(run: RichRun, look: TextLook, inCode: boolean): TextStyle {
  const { bold, italic, strike, code, url, mention } = run;
  const isLink = url !== undefined;
  return {
    ...(mention && { color: look.mention, fontFamily: Fonts.semibold }),
    ...(bold && { fontFamily: Fonts.bold }),
    ...(code && { fontFamily: Fonts.mono }),
    ...(italic && { fontStyle: "italic" }),
    ...(isLink && { color: look.link, textDecorationLine: "underline" }),
    ...(strike && { textDecorationLine: isLink ? "underline line-through" : "line-through" }),
    ...(code && !inCode && { backgroundColor: look.code }),
  };
}

/** A screen reader must not read out what is covered. */
function coveredLine(runs: RichRun[], hidden: ReadonlySet<number>, showAll: () => void): TextProps {
  // A spoiler may span several runs but is announced once. Runs "a ", "b" and "c" in covered
  // spoiler 1, then " d", are read as "a spoiler d" in English.
  const read = new Set<number>();
  const words = runs.map(({ text, spoiler }) => {
    if (spoiler === undefined || !hidden.has(spoiler)) return text;
    if (read.has(spoiler)) return "";
    read.add(spoiler);
    return t("spoiler");
  });
  // The label stands in for the letters on screen, and the activate action is what a screen
  // reader's double tap triggers.
  return {
    accessibilityLabel: words.join(""),
    accessibilityHint: t("Double tap to show the spoiler"),
    accessibilityActions: [{ name: "activate", label: t("Show spoiler") }],
    onAccessibilityAction: showAll,
  };
}
