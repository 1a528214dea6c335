/*
 * Shows at most one bar about the encryption of the open chat. `useWarning` reads live queries and
 * the encryption store, takes the first case that applies and returns its icon, text and path,
 * which the component draws. A tap on the text goes to that path; the close button comes only with
 * a notice that names `dismissed`, and hands that id to `markNoticed`. While the banner is
 * mounted, the hook also asks for a fresh encryption state of the chat.
 */
import { router } from "expo-router";
import { useEffect } from "react";
import { StyleSheet } from "react-native";
import { refreshEncryptionState } from "../../crypto/core";
import { useE2eeStore } from "../../crypto/e2eeStore";
import { changeToNotice, identityOf, markNoticed } from "../../crypto/identity";
import { db } from "../../db/connection";
import type { AppDatabase } from "../../db/handle";
import { useDbQuery } from "../../db/liveQuery";
import { activeMemberIds } from "../../db/peopleQueries";
import { t } from "../../foundation/i18n";
import { firstNameOf, firstNames } from "../../people/names";
import type { ThemeColor } from "../../ui/colors";
import { Icon, type IconName } from "../../ui/Icon";
import { IconButton } from "../../ui/IconButton";
import { PressableScale } from "../../ui/PressableScale";
import { ThemedText } from "../../ui/Text";
import { TopBar } from "../../ui/TopBar";
import { Spacing, useTheme } from "../../ui/theme";
import { GLANCE_MS, useChatControls, useChatFacts } from "../chatControls";
import { useVerifiedChange } from "./sendGuard";

interface Warning {
  icon: IconName;
  tint: ThemeColor;
  text: string;
  /** Where a tap leads. */
  path: string;
  /** Whose change this notice is about, when it can be put away. */
  dismissed?: string;
}

/** Says when somebody's security code changed, or who can't read sealed messages yet. */
export function EncryptionBanner() {
  const theme = useTheme();
  const warning = useWarning();
  // Null leaves out the whole bar, so it takes no room in the chat.
  if (!warning) return null;
  const { icon, tint, text, path, dismissed } = warning;
  return (
    <TopBar style={styles.bar}>
      <PressableScale
        accessibilityRole="button"
        accessibilityLabel={text}
        onPress={() => router.navigate(path)}
        scaleTo={1}
        style={styles.message}
      >
        <Icon name={icon} size={18} color={theme[tint]} />
        <ThemedText type="small" numberOfLines={2} style={styles.text}>
          {text}
        </ThemedText>
      </PressableScale>
      {dismissed && (
        <IconButton
          icon="close"
          variant="plain"
          size={36}
          iconSize={18}
          color={theme.textSecondary}
          accessibilityLabel={t("Dismiss")}
          onPress={() => markNoticed(db, dismissed)}
        />
      )}
    </TopBar>
  );
}

/** The first that applies; a change of a verified contact's code comes before all others. */
function useWarning(): Warning | null {
  const { id, meId } = useChatControls();
  const { conversation, otherUser } = useChatFacts();
  const isSealed = Boolean(conversation?.e2eeSince);
  // Only the first id is used. With two changed contacts the bar speaks of one, and of the next
  // once the first has left the list.
  const [verifiedId] = useVerifiedChange(id, meId);
  // An unverified change can be put away, so it is looked up apart from the verified ones above.
  const changedId = useDbQuery(
    (db) => firstToNotice(db, id, meId),
    [id, meId],
    ["identity_keys", "conversation_members"],
  );
  const isReady = useE2eeStore(({ status }) => status === "ready");
  // The person's own id is taken out, so [me, Ana] names only Ana. The filter stands outside the
  // selector because it makes a new array each time, which the store would take for a change on
  // every render.
  const waiting = useE2eeStore((store) => store.waiting[id])?.filter((userId) => userId !== meId) ?? [];
  // The refresh waits until the chat has stayed open for `GLANCE_MS`. Leaving it sooner, or a
  // change of chat or readiness, clears the timer, so flicking through chats starts no refresh for
  // each.
  useEffect(() => {
    if (!isReady) return;
    const timer = setTimeout(() => void refreshEncryptionState(id), GLANCE_MS);
    return () => clearTimeout(timer);
  }, [id, isReady]);

  // The returns start here, below the last hook: React needs the same hooks in the same order on
  // every render.
  if (otherUser?.deleted) return null; // has no keys, and never will
  // Without `dismissed` there is no close button, so this warning stays for as long as the query
  // names somebody.
  if (verifiedId) {
    const value = firstNameOf(db, verifiedId);
    return {
      ...{ icon: "warning", tint: "warning", path: `/security/${verifiedId}` },
      text: t("{value}'s code changed since you verified it. Tap to compare before you send.", { value }),
    };
  }
  if (changedId) {
    const value = firstNameOf(db, changedId);
    return {
      ...{ icon: "alert-circle", tint: "warning", path: `/security/${changedId}`, dismissed: changedId },
      text: t("{value}'s security code changed. Tap to compare it.", { value }),
    };
  }
  // Until the store is ready its waiting list isn't reported, and an empty one leaves nothing to
  // say.
  if (!isReady || waiting.length === 0) return null;
  const names = firstNames(db, waiting);
  const path = "/encryption";
  // Both texts name the same people. In a sealed chat they miss new messages; in one that isn't
  // sealed yet they are what it waits for, hence the stronger tint.
  return isSealed
    ? {
        ...{ icon: "time", tint: "textSecondary", path },
        text: t("{names} can't read new messages until they update Tolvex.", { names }),
      }
    : {
        ...{ icon: "lock-open", tint: "warning", path },
        text: t("Not end-to-end encrypted yet: waiting for {names} to update Tolvex.", { names }),
      };
}

/**
 * Goes through the active members in the order of the query and stops at the first whose change is
 * still to be noticed. The person's own id is skipped; null means that nobody is left.
 */
function firstToNotice(db: AppDatabase, conversationId: string, meId: string): string | null {
  const others = activeMemberIds(db, conversationId).filter((userId) => userId !== meId);
  return others.find((userId) => changeToNotice(identityOf(db, userId))) ?? null;
}

const styles = StyleSheet.create({
  bar: {
    alignItems: "center",
    flexDirection: "row",
    paddingRight: Spacing.two,
  },
  message: {
    alignItems: "center",
    flex: 1,
    flexDirection: "row",
    gap: 10,
    minHeight: 44,
    paddingHorizontal: Spacing.three,
    paddingVertical: Spacing.two,
  },
  text: { flex: 1 },
});
