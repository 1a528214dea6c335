/*
 * Shows one group of a community as a row that opens it or joins it, depending on whether the
 * person is a member. Joining asks the service, stores the chat it returns on this phone and then
 * goes there. Taking the group out is left to the parent, and is offered only when the parent
 * passes a handler for it.
 */
import { StyleSheet, View } from "react-native";
import { api } from "../foundation/endpoints";
import { errorMessage } from "../foundation/errorMessage";
import { t, tn } from "../foundation/i18n";
import { goToChat } from "../links/goToChat";
import type { CommunityGroupView } from "../model/views";
import { ContextMenuArea } from "../platform/ContextMenuArea";
import { storeChat } from "../sync/storeChat";
import { Avatar } from "../ui/Avatar";
import { tell } from "../ui/ask";
import { PressableScale } from "../ui/PressableScale";
import { ThemedText } from "../ui/Text";
import { Fonts, Spacing, useTheme } from "../ui/theme";
import { useAttempt } from "../ui/useAttempt";
import { useInFront } from "../ui/useInFront";

interface CommunityGroupProps {
  group: CommunityGroupView;
  meId: string;
  /** Absent when the person may not. */
  onTakeOut?: () => void;
}

/** Leads to the group; who is not in it yet joins. */
export function CommunityGroup({ group, meId, onTakeOut }: CommunityGroupProps) {
  const theme = useTheme();
  const { id, name, avatarBlobId, memberCount, member } = group;
  // While joining runs, `running` disables the row and dims it, so a second tap can't send another
  // request.
  const { running, attempt } = useAttempt<"join">();
  const isInFront = useInFront();
  const join = async () => {
    // Covers storing as well as asking, so an answer that can't be stored is also reported as a
    // failed join.
    try {
      const chat = await api.conversations.joinFromCommunity(id);
      // Stored before going there, so the chat's page finds it in the database and needn't wait
      // for sync.
      storeChat(chat, meId);
      // Asked after the wait: whoever has moved on to another page meanwhile stays there, and the
      // chat is kept all the same.
      if (isInFront()) goToChat(chat.id);
    } catch (error) {
      void tell(t("Could not join"), errorMessage(error));
    }
  };
  // Menu, long press and the accessibility action all end in `onTakeOut`. The action is there
  // because a screen reader user may have no long press; without a handler none of the three does
  // anything.
  return (
    <ContextMenuArea onOpen={() => onTakeOut?.()}>
      <PressableScale
        accessibilityRole="button"
        accessibilityLabel={name ?? t("Group")}
        accessibilityHint={member ? t("Open") : t("Join")}
        accessibilityActions={onTakeOut && [{ name: "longpress", label: t("Take out") }]}
        onAccessibilityAction={onTakeOut}
        disabled={running !== null}
        onLongPress={onTakeOut}
        onPress={() => (member ? goToChat(id) : void attempt("join", join))}
        scaleTo={0.99}
        style={[styles.row, running && styles.busy]}
      >
        <Avatar id={id} name={name ?? "?"} size={40} avatarBlobId={avatarBlobId} />
        <View style={styles.words}>
          <ThemedText type="bodyStrong" numberOfLines={1}>
            {name ?? t("Group")}
          </ThemedText>
          <ThemedText type="small" secondary>
            {tn(memberCount, "1 member", "{count} members")}
          </ThemedText>
        </View>
        <ThemedText style={[styles.action, { color: theme.accent }]}>
          {member ? t("Open") : t("Join")}
        </ThemedText>
      </PressableScale>
    </ContextMenuArea>
  );
}

/**
 * The words take the space that is left. Their minWidth of 0 lets a long name shrink to one cut
 * line instead of pushing the action off the row.
 */
const styles = StyleSheet.create({
  // Its words begin where those of other rows do.
  row: {
    alignItems: "center",
    flexDirection: "row",
    gap: 12,
    outlineOffset: -2,
    paddingLeft: 12,
    paddingRight: Spacing.three,
    paddingVertical: 12,
  },
  busy: { opacity: 0.5 },
  words: { flex: 1, minWidth: 0 },
  action: { fontFamily: Fonts.semibold, fontSize: 15 },
});
