/*
 * Builds the row around a message's own content. MessageFrame adds the highlight, the day and
 * unread headings, the line for selecting and the entrance; MessageBlock inside it adds the
 * sender's name, the reactions, the notice of a failed sending and the swipe to reply. Since rows
 * are used again for other messages, the parts that remember something are keyed by the message's
 * id. The content is passed through as children and is not looked into.
 */
import { type ReactNode, useEffect, useState } from "react";
import { StyleSheet, Text, View } from "react-native";
import Animated, { useAnimatedStyle, useSharedValue, withTiming } from "react-native-reanimated";
import { attachmentsOf } from "../db/contentMedia";
import { t } from "../foundation/i18n";
import { fileExists } from "../media-pipeline/staging";
import { ROW_FOCUS } from "../platform/RowKeys";
import { Icon } from "../ui/Icon";
import { PressableScale } from "../ui/PressableScale";
import { Fonts, Radius, Spacing, Timings, useTheme } from "../ui/theme";
import { Entrance } from "./Entrance";
import type { EntranceProps, MessageBubbleProps } from "./messageProps";
import { ReactionChips } from "./ReactionChips";
import { DayPill, UnreadDivider } from "./RowHeadings";
import { isSelectable, nameOf, swipesToReply } from "./rowRules";
import { SelectLine } from "./SelectLine";
import { SwipeToReply } from "./SwipeToReply";

interface MessageFrameProps {
  message: MessageBubbleProps;
  entrance: EntranceProps["kind"];
  children: ReactNode;
}

/** What stands around a message: headings above it, its sender, reactions, and the ways to pick or answer it. */
export function MessageFrame({ message, entrance, children }: MessageFrameProps) {
  // Flags that are not passed count as off: no entrance, no highlight, not selected.
  const { row, isMine, animateIn = false, highlighted = false, selected = false, onToggleSelect } = message;
  const block = <MessageBlock message={message}>{children}</MessageBlock>;
  // The highlight comes first so that the rest is painted over it. It fills the whole row,
  // headings included. Its key makes a row that is used again forget that an earlier message was
  // highlighted.
  const content = (
    <>
      <Highlight key={row.message.id} isOn={highlighted} />
      {row.dayLabel && <DayPill label={row.dayLabel} />}
      {row.unreadDivider && <UnreadDivider />}
      {isSelectable(message) ? (
        <SelectLine row={row} selected={selected} isMine={isMine} onToggle={onToggleSelect}>
          {block}
        </SelectLine>
      ) : (
        block
      )}
    </>
  );
  // The gap to the message above is 2 within a run and 10 where a new run begins.
  const style = [styles.row, row.continuesGroup ? styles.inRun : styles.newRun];
  // It is decided once for each view, so the view is never changed for the other kind.
  if (!animateIn) return <View style={style}>{content}</View>;
  // `entrance` picks the movement, and the row's style goes on the moving view itself, so its
  // padding comes in with it.
  return (
    <Entrance kind={entrance} style={style}>
      {content}
    </Entrance>
  );
}

/** The message with all that moves along when it is swiped. */
function MessageBlock({ message, children }: Pick<MessageFrameProps, "message" | "children">) {
  const { row, isMine, isGroup, meId, receipt, onPressReaction, onRetry, onSwipeReply } = message;
  const { id, content } = row.message;
  // The name stands over the first message of a run, in groups, and not over one's own. The notice
  // needs both an own message and the receipt "failed".
  const block = (
    <>
      {isGroup && !isMine && !row.continuesGroup && <SenderName message={message} />}
      {children}
      <ReactionChips
        key={id}
        reactions={row.reactions}
        meId={meId}
        alignEnd={isMine}
        onPress={(emoji) => onPressReaction(id, emoji)}
      />
      {isMine && receipt === "failed" && (
        <FailedNotice
          content={content}
          isOnPicture={message.backdrop !== undefined}
          onPress={() => onRetry(id)}
        />
      )}
    </>
  );
  const place = [styles.block, isMine ? styles.atEnd : styles.atStart];
  // Without a handler, or where the message may not be answered by swiping, a plain View takes
  // over. It has the same place and alignment, so the message looks alike either way.
  if (!onSwipeReply || !swipesToReply(message)) {
    return <View style={[place, { alignItems: isMine ? "flex-end" : "flex-start" }]}>{block}</View>;
  }
  return (
    <SwipeToReply
      testID={`reply-swipe-${id}`}
      align={isMine ? "end" : "start"}
      style={place}
      onReply={() => onSwipeReply(row)}
    >
      {block}
    </SwipeToReply>
  );
}

/**
 * With a backdrop the name takes the colour and shadow for "dark" or "light" from NAME_ON_PICTURE;
 * without one it takes the theme's accent.
 */
function SenderName({ message: { sender, backdrop } }: Pick<MessageFrameProps, "message">) {
  const theme = useTheme();
  return (
    <Text
      numberOfLines={1}
      style={[styles.name, backdrop ? NAME_ON_PICTURE[backdrop] : { color: theme.accent }]}
    >
      {nameOf(sender)}
    </Text>
  );
}

/** By what the picture itself is, whatever the theme. */
const NAME_ON_PICTURE = {
  dark: { color: "#D8D4FF", textShadowColor: "rgba(0,0,0,0.6)", textShadowRadius: 6 },
  light: { color: "#4337C9", textShadowColor: "rgba(255,255,255,0.75)", textShadowRadius: 6 },
};

interface FailedNoticeProps {
  content: unknown;
  /**
   * Gives the notice a fill of its own, so its words do not stand straight on the picture.
   */
  isOnPicture: boolean;
  onPress: () => void;
}

/**
 * At normal text size the notice is 26 high, a line of 16 with 5 of padding above and below; a
 * hitSlop of 9 on each side makes that 44 to touch.
 */
function FailedNotice({ content, isOnPicture, onPress }: FailedNoticeProps) {
  const theme = useTheme();
  // One missing file is enough to turn off the retry. Attachments without a localUri are passed
  // over, and a message with no attachments can be retried, as some() is false for an empty list.
  const isFileGone = attachmentsOf(content).some(({ localUri }) => localUri && !fileExists(localUri));
  return (
    <PressableScale
      {...ROW_FOCUS}
      accessibilityRole="button"
      hitSlop={9}
      disabled={isFileGone}
      onPress={onPress}
      style={[styles.failed, isOnPicture && { backgroundColor: theme.surface }]}
    >
      <Icon name="alert-circle" size={14} color={theme.danger} />
      <Text style={[styles.failedText, { color: theme.danger }]}>
        {isFileGone ? t("Not sent · the file is gone") : t("Not sent · tap to retry")}
      </Text>
    </PressableScale>
  );
}

/** Most rows are never jumped to, so the layer comes with the first jump. */
function Highlight({ isOn }: { isOn: boolean }) {
  // Starts from isOn, so a row that appears already highlighted has its layer in the first draw.
  const [wasOn, setWasOn] = useState(isOn);
  // Set while drawing, and only once, since wasOn is true from then on. It is not set back when
  // isOn ends: the layer has to stay for its fading out to be seen.
  if (isOn && !wasOn) setWasOn(true);
  return wasOn ? <HighlightLayer isOn={isOn} /> : null;
}

function HighlightLayer({ isOn }: { isOn: boolean }) {
  const theme = useTheme();
  // Begins at 0 even when isOn is true already, so the first highlight fades in too.
  const strength = useSharedValue(0);
  useEffect(() => {
    // Runs from the strength of the moment, so a change halfway turns around without a jump.
    strength.value = withTiming(isOn ? 1 : 0, Timings.slow);
  }, [isOn, strength]);
  // Reads the shared value inside the animated style, so the fade moves on without React drawing
  // the row again.
  const fading = useAnimatedStyle(() => ({ opacity: strength.value }));
  return <Animated.View style={[styles.highlight, { backgroundColor: theme.accentSoft }, fading]} />;
}

/**
 * A block takes at most 82% of the row, which leaves the side free that shows whose message it is.
 * The highlight takes no pointer events, so touches reach what the row holds.
 */
const styles = StyleSheet.create({
  row: { paddingHorizontal: Spacing.three },
  inRun: { paddingTop: 2 },
  newRun: { paddingTop: 10 },
  block: { maxWidth: "82%" },
  atStart: { alignSelf: "flex-start" },
  atEnd: { alignSelf: "flex-end" },
  name: {
    fontFamily: Fonts.semibold,
    fontSize: 12,
    lineHeight: 16,
    marginBottom: 3,
    marginHorizontal: 12,
  },
  failed: {
    alignItems: "center",
    alignSelf: "flex-end",
    borderRadius: Radius.pill,
    flexDirection: "row",
    gap: 4,
    marginTop: 2,
    paddingHorizontal: 8,
    paddingVertical: 5,
  },
  failedText: { fontFamily: Fonts.medium, fontSize: 12, lineHeight: 16 },
  highlight: { ...StyleSheet.absoluteFill, pointerEvents: "none" },
});
