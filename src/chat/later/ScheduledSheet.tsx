/*
 * Lists the scheduled messages of a chat and lets the person send one now, move it or delete it.
 * Pressing an item unfolds its actions, one item at a time. Sending and deleting both go through
 * act, which shows a toast on success and keeps the reason of a failure beside the item it belongs
 * to. Moving is left to the caller. The list itself is never edited here: items come and go with
 * the props.
 */
import { useState } from "react";
import { ActivityIndicator, ScrollView, StyleSheet, View } from "react-native";
import { errorMessage } from "../../foundation/errorMessage";
import { msg, t } from "../../foundation/i18n";
import { stripFormatting } from "../../model/formatting";
import { cancelScheduled, sendScheduledNow } from "../../sync/outgoing/scheduled";
import { ask } from "../../ui/ask";
import { whenLabel } from "../../ui/dates";
import { Icon, type IconName } from "../../ui/Icon";
import { PressableScale } from "../../ui/PressableScale";
import { BottomSheet, SheetScroll } from "../../ui/Sheet";
import { SheetStep } from "../../ui/SheetStep";
import { ThemedText } from "../../ui/Text";
import { Radius, Spacing, useTheme } from "../../ui/theme";
import { toast } from "../../ui/toast";
import { type ScheduledMessage, textOf } from "./scheduledIn";

interface ScheduledSheetProps {
  visible: boolean;
  items: ScheduledMessage[];
  onClose: () => void;
  /** The person wants another time for it. */
  onMove: (item: ScheduledMessage) => void;
}

/**
 * The rest of the props, items and onMove, go to the list untouched.
 */
export function ScheduledSheet({ visible, onClose, ...list }: ScheduledSheetProps) {
  return (
    <BottomSheet ownScroll visible={visible} onClose={onClose} title={t("Scheduled messages")}>
      <ScheduledList {...list} />
    </BottomSheet>
  );
}

function ScheduledList({ items, onMove }: Pick<ScheduledSheetProps, "items" | "onMove">) {
  // A single id, so unfolding one item folds the one before it.
  const [expandedId, setExpandedId] = useState<string | null>(null);
  const [sendingId, setSendingId] = useState<string | null>(null);
  // Shown here: toasts pass behind an open sheet.
  const [problem, setProblem] = useState<{ id: string; text: string } | null>(null);

  // Folding or unfolding any item also drops the last problem, so an old error doesn't linger.
  const expand = (id: string | null) => {
    setExpandedId(id);
    setProblem(null);
  };
  /** Another message may have been expanded by the time it is done. */
  const act = async (id: string, work: Promise<unknown>, done: string) => {
    setProblem(null);
    try {
      await work;
      toast(done, "success");
      // Folds only the item that was acted on. If A is being sent and the person has unfolded B
      // meanwhile, current is B and stays open. Reading expandedId directly would give the value
      // from when the action started.
      setExpandedId((current) => (current === id ? null : current));
    } catch (error) {
      // Stored with its id, so the text appears under the message that failed even if another one
      // is unfolded by now.
      setProblem({ id, text: errorMessage(error) });
    }
  };
  const sendNow = async (id: string) => {
    setSendingId(id);
    await act(id, sendOrFail(id), t("Sent"));
    // Reached after a failure as well, because act doesn't throw, so the spinner ends either way.
    setSendingId(null);
  };
  const remove = async (id: string) => {
    // The cancel call stands behind the question: its promise is created only after a yes, so
    // keeping the message sends nothing to the service.
    if (await confirmRemoval()) await act(id, cancelScheduled(id), t("Deleted"));
  };
  return (
    <SheetScroll>
      <ScrollView style={styles.list} contentContainerStyle={styles.items}>
        {items.map((item) => (
          <ScheduledItem
            key={item.id}
            item={item}
            isExpanded={item.id === expandedId}
            isSending={item.id === sendingId}
            problem={problem?.id === item.id ? problem.text : null}
            onPress={() => expand(item.id === expandedId ? null : item.id)}
            onSendNow={() => void sendNow(item.id)}
            onMove={() => onMove(item)}
            onDelete={() => void remove(item.id)}
          />
        ))}
      </ScrollView>
    </SheetScroll>
  );
}

/**
 * A failed send can come back as an ordinary result, which act would take for success. Throwing
 * turns it into the rejection that act knows how to show.
 */
async function sendOrFail(id: string) {
  if ((await sendScheduledNow(id)) === "failed") throw new Error(msg("It could not be sent"));
}

async function confirmRemoval() {
  const answer = await ask({
    title: t("Delete this scheduled message?"),
    buttons: [
      { key: "keep", label: t("Keep"), style: "cancel" },
      { key: "delete", label: t("Delete"), style: "destructive" },
    ],
  });
  // Only the delete button counts as a yes; any other answer keeps the message.
  return answer === "delete";
}

interface ScheduledItemProps {
  item: ScheduledMessage;
  isExpanded: boolean;
  isSending: boolean;
  /** Why the last action on it failed. */
  problem: string | null;
  onPress: () => void;
  onSendNow: () => void;
  onMove: () => void;
  onDelete: () => void;
}

/**
 * The three callbacks for the buttons are gathered in actions, while onPress belongs to the
 * message itself and folds or unfolds it.
 */
function ScheduledItem({ item, isExpanded, isSending, problem, onPress, ...actions }: ScheduledItemProps) {
  const theme = useTheme();
  // Whether failedAt is null decides between the planned time and the failure text. A failure
  // without a stored reason reads "Could not send: try again".
  const { failedAt, failure, sendAt } = item;
  return (
    <View style={[styles.item, { backgroundColor: theme.surface }]}>
      <PressableScale
        accessibilityRole="button"
        aria-expanded={isExpanded}
        onPress={onPress}
        scaleTo={1}
        style={styles.message}
      >
        <ThemedText numberOfLines={isExpanded ? 8 : 2}>{stripFormatting(textOf(item))}</ThemedText>
        <ThemedText type="small" secondary style={failedAt !== null && { color: theme.danger }}>
          {failedAt === null
            ? whenLabel(new Date(sendAt), new Date())
            : t("Could not send: {value}", { value: failure ? t(failure) : t("try again") })}
        </ThemedText>
      </PressableScale>
      {problem && (
        <ThemedText type="small" accessibilityRole="alert" style={[styles.problem, { color: theme.danger }]}>
          {problem}
        </ThemedText>
      )}
      {isExpanded && (
        <SheetStep style={styles.actions}>
          <Action icon="paper-plane" label={t("Send now")} isBusy={isSending} onPress={actions.onSendNow} />
          <Action icon="time" label={t("Time")} onPress={actions.onMove} />
          <Action icon="trash" label={t("Delete")} isDestructive onPress={actions.onDelete} />
        </SheetStep>
      )}
    </View>
  );
}

interface ActionProps {
  icon: IconName;
  label: string;
  isBusy?: boolean;
  isDestructive?: boolean;
  onPress: () => void;
}

/**
 * While busy it can't be pressed again, and the spinner has the icon's size, so the button keeps
 * its shape. A destructive action colours both icon and label, any other one just the icon.
 */
function Action({ icon, label, isBusy = false, isDestructive = false, onPress }: ActionProps) {
  const theme = useTheme();
  const color = isDestructive ? theme.danger : theme.accent;
  return (
    <PressableScale
      accessibilityRole="button"
      accessibilityState={{ busy: isBusy }}
      disabled={isBusy}
      haptic="light"
      onPress={onPress}
      style={[styles.action, { backgroundColor: theme.surfaceRaised }]}
    >
      {isBusy ? <ActivityIndicator size={20} color={color} /> : <Icon name={icon} size={20} color={color} />}
      <ThemedText type="caption" style={[styles.actionLabel, { color: isDestructive ? color : theme.text }]}>
        {label}
      </ThemedText>
    </PressableScale>
  );
}

/**
 * The height limit makes a long list scroll inside the sheet, and flex: 1 on each action gives the
 * buttons equal widths.
 */
const styles = StyleSheet.create({
  list: { maxHeight: 460 },
  items: { gap: Spacing.two, paddingHorizontal: Spacing.three },
  item: { borderRadius: Radius.lg },
  message: { gap: Spacing.one, minHeight: 44, padding: Spacing.three },
  problem: { paddingBottom: Spacing.two, paddingHorizontal: Spacing.three },
  actions: {
    flexDirection: "row",
    gap: Spacing.two,
    paddingBottom: 12,
    paddingHorizontal: 12,
  },
  action: {
    alignItems: "center",
    borderRadius: Radius.md,
    flex: 1,
    gap: Spacing.one,
    minHeight: 56,
    justifyContent: "center",
    padding: Spacing.two,
  },
  actionLabel: { textAlign: "center" },
});
