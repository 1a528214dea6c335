/*
 * Names the community that a group belongs to and, after a confirmation, takes the group out of it
 * through the page's run.
 */
import { getConversation } from "../db/conversationQueries";
import { useDbQuery } from "../db/liveQuery";
import { api } from "../foundation/endpoints";
import { t } from "../foundation/i18n";
import { useHiddenChats } from "../locks/chatLock";
import { confirm } from "../ui/ask";
import { Row } from "../ui/controls/Row";
import { useInfoPage } from "./infoPage";

/** Who runs a group sees who else can join it, and may end that, also without being in the community. */
export function CommunityRow({ communityId }: { communityId: string }) {
  const { chat, title, isBusy, run } = useInfoPage();
  const isHidden = useHiddenChats().has(communityId);
  // May find nothing, as the person needn't be in the community. The label then says "a
  // community", and it does the same for a hidden chat, so that its name doesn't show here.
  const community = useDbQuery((db) => getConversation(db, communityId), [communityId], ["conversations"]);
  const takeOut = async () => {
    const isSure = await confirm({
      title: t("Take {name} out of the community?", { name: title }),
      action: t("Take out"),
      destructive: true,
    });
    // The community comes first and the group second; false ends the membership.
    if (isSure) await run(() => api.conversations.setInCommunity(communityId, chat.id, false));
  };
  return (
    <Row
      icon="people-outline"
      tint="#8A93AD"
      label={t("Part of {name}", { name: (!isHidden && community?.name) || t("a community") })}
      description={t("Its members can join by themselves")}
      disabled={isBusy}
      onPress={() => void takeOut()}
    />
  );
}
