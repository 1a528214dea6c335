import type { MessageRow } from "../../bubbles/messageRow";
import { isNoteMessage, systemContentOf } from "../../bubbles/notices";
import type { Message, MessageEntry } from "../../db/messageQueries";
import { formatDayLabel, isSameDay } from "../../ui/dates";

/** Messages of one person further apart than this are no longer one run. */
const GROUP_GAP_MS = 300_000;

interface Surroundings {
  pinnedIds: ReadonlySet<string>;
  firstUnreadId: string | null;
  /** Of a group with a welcome text. */
  welcome: { text: string; group: string } | null;
  meId: string;
}

/** By the service's clock, once it has taken the message. */
export function messageTime({ serverTs, clientTs }: Pick<Message, "serverTs" | "clientTs">): number {
  return serverTs ?? clientTs;
}

/** Takes the newest first, as the database gives them, and answers the oldest first. */
export function messageRows(
  page: readonly MessageEntry[],
  { pinnedIds, firstUnreadId, welcome, meId }: Surroundings,
): MessageRow[] {
  const entries = [...page].reverse();
  const welcomeId = welcome && page.find(({ message }) => isMyWelcome(message, meId))?.message.id;
  return entries.map((entry, index) => {
    const { message } = entry;
    const previous = entries[index - 1]?.message;
    const next = entries[index + 1]?.message;
    const at = messageTime(message);
    const startsDay = !previous || !isSameDay(messageTime(previous), at);
    return {
      ...entry,
      dayLabel: startsDay ? formatDayLabel(at) : null,
      continuesGroup: areOneRun(previous, message),
      continuedByNext: areOneRun(message, next),
      unreadDivider: message.id === firstUnreadId,
      pinned: pinnedIds.has(message.id),
      ...(welcome && message.id === welcomeId && { welcome }),
    };
  });
}

function areOneRun(earlier: Message | undefined, later: Message | undefined): boolean {
  if (!earlier || !later || isNoteMessage(earlier) || isNoteMessage(later)) return false;
  const gapMs = messageTime(later) - messageTime(earlier);
  return (
    earlier.senderId === later.senderId &&
    gapMs < GROUP_GAP_MS &&
    isSameDay(messageTime(earlier), messageTime(later))
  );
}

/** The notice that brought me in. */
function isMyWelcome({ kind, content }: Message, meId: string): boolean {
  const notice = kind === "system" ? systemContentOf(content) : null;
  return notice?.event === "member.added" && notice.userId === meId;
}
