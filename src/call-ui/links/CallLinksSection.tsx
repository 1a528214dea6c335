/*
 * Lists the call links with a row for making a new one, and keeps their state fresh while the
 * screen has the focus. The parent owns the list; the polling, the create sheet and the actions
 * sheet all write to it through the same setter. Tapping a row joins by video, and holding it
 * opens the actions for that link.
 */
import { useFocusEffect } from "expo-router";
import { type Dispatch, type SetStateAction, useCallback, useState } from "react";
import { StyleSheet, View } from "react-native";
import { joinLinkCall } from "../../calls/linkCalls";
import { listMyCallLinks, type MyCallLink } from "../../calls/myCallLinks";
import { t } from "../../foundation/i18n";
import { ContextMenuArea } from "../../platform/ContextMenuArea";
import { IconButton } from "../../ui/IconButton";
import { Spacing } from "../../ui/theme";
import { CreateLinkSheet } from "./CreateLinkSheet";
import { LinkActionsSheet } from "./LinkActionsSheet";
import { LinkRow } from "./LinkRow";
import { shareLink } from "./shareLink";

interface CallLinksSectionProps {
  links: readonly MyCallLink[];
  setLinks: Dispatch<SetStateAction<readonly MyCallLink[]>>;
}

/**
 * Counted from the end of one look to the start of the next, so two looks of the same round never
 * overlap.
 */
const LOOK_AGAIN_MS = 10_000;

/** The call links that were made on this phone. */
export function CallLinksSection({ links, setLinks }: CallLinksSectionProps) {
  const [isCreating, setCreating] = useState(false);
  const [chosen, setChosen] = useState<MyCallLink | null>(null);
  useFocusEffect(
    // biome-ignore lint/correctness/useExhaustiveDependencies: an answer from before a link was made or deleted would undo that
    useCallback(() => {
      // Belongs to one run of the effect. An answer that arrives after the focus was lost or the
      // number of links changed is dropped, so it cannot write an older list over a newer one.
      let isOver = false;
      let timer: ReturnType<typeof setTimeout> | undefined;
      const look = async () => {
        const listed = await listMyCallLinks().catch(() => null); // then the list stays as it was
        if (isOver) return;
        // Looking goes on after a failure or while somebody is in a call. If all calls are empty,
        // it rests until the next focus or change in the number of links.
        if (listed) setLinks(listed);
        // Nobody tells when they have left.
        if (!listed || listed.some(({ inCall }) => inCall > 0)) timer = setTimeout(look, LOOK_AGAIN_MS);
      };
      void look();
      return () => {
        // Both are needed: the timer may be waiting, or a request may already be under way, which
        // clearing the timer does not stop.
        isOver = true;
        clearTimeout(timer);
      };
    }, [setLinks, links.length]),
  );

  const created = (link: MyCallLink) => {
    setCreating(false);
    // A look may already have brought the new link, so it is taken out before it is put first:
    // making b when the list is [a, b] gives [b, a].
    setLinks((others) => [link, ...others.filter(({ id }) => id !== link.id)]);
  };
  return (
    <View style={styles.section}>
      <LinkRow
        icon="link"
        title={t("Create call link")}
        text={t("Anyone with the link can join, also without Tolvex, in a browser")}
        onPress={() => setCreating(true)}
      />
      {links.map((link) => {
        // Holding, the context menu and the accessibility action share this one way to the sheet.
        const more = () => setChosen(link);
        return (
          <ContextMenuArea key={link.id} onOpen={more}>
            <LinkRow
              icon="videocam"
              title={link.name ?? t("Call link")}
              text={stateOf(link)}
              accessibilityActions={[{ name: "more", label: t("More") }]}
              onAccessibilityAction={more}
              onPress={() => void joinLinkCall(link.secret, "video", link.name)}
              onLongPress={more}
              trailing={
                <IconButton
                  icon="share-outline"
                  variant="plain"
                  size={36}
                  accessibilityLabel={t("Share link")}
                  onPress={() => void shareLink(link)}
                />
              }
            />
          </ContextMenuArea>
        );
      })}
      <CreateLinkSheet visible={isCreating} onClose={() => setCreating(false)} onCreated={created} />
      <LinkActionsSheet
        link={chosen}
        onClose={() => setChosen(null)}
        onChanged={(next) => setLinks((all) => all.map((link) => (link.id === next.id ? next : link)))}
        onDeleted={(id) => setLinks((all) => all.filter((link) => link.id !== id))}
      />
    </View>
  );
}

/**
 * People in the call count for more than approval: with 2 inside, the row says "2 in the call ·
 * tap to join" even if each person must be let in.
 */
function stateOf({ inCall, approval }: MyCallLink): string {
  if (inCall > 0) return t("{inCall} in the call · tap to join", { inCall });
  return approval ? t("You let each person in · hold for more") : t("Tap to join · hold for more");
}

const styles = StyleSheet.create({ section: { paddingVertical: Spacing.two } });
