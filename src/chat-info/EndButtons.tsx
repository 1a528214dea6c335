/*
 * Gives the page its last buttons: clearing for every chat, then leaving for a group or deleting
 * for any other. Each one asks first and does its work inside the page's run only after a yes.
 * Deleting and leaving then go back to the list of chats, provided that the page is still in
 * front.
 */
import { router } from "expo-router";
import { Keyboard } from "react-native";
import { clearChat } from "../chats/clearChat";
import { confirmDeletion } from "../chats/confirmDeletion";
import { nextOwner } from "../db/chatRights";
import { ApiError } from "../foundation/api";
import { api } from "../foundation/endpoints";
import { t } from "../foundation/i18n";
import { confirm } from "../ui/ask";
import { Button } from "../ui/Button";
import { toast } from "../ui/toast";
import { type InfoPage, useInfoPage } from "./infoPage";

/** Ways to be rid of the chat, or of what it holds. */
export function EndButtons() {
  const page = useInfoPage();
  // All the buttons share isBusy, so while one action runs each of them shows as loading.
  const look = { variant: "danger", loading: page.isBusy } as const;
  return (
    <>
      <Button
        {...look}
        icon="remove-circle-outline"
        title={t("Clear chat")}
        onPress={() => void clear(page)}
      />
      {page.isGroup ? (
        <Button {...look} icon="exit-outline" title={t("Leave group")} onPress={() => void leave(page)} />
      ) : (
        <Button {...look} icon="trash-outline" title={t("Delete chat")} onPress={() => void remove(page)} />
      )}
    </>
  );
}

async function clear({ chat, meId, run }: InfoPage) {
  const isSure = await confirm({
    title: t("Clear this chat?"),
    message: chat.noteToSelf
      ? t("Your notes go from all your devices.")
      : t("Its messages go from all your devices. Everyone else in the chat keeps theirs."),
    action: t("Clear chat"),
    destructive: true,
  });
  if (!isSure) return;
  // The toast comes after the await, so a failed clearing doesn't announce success.
  await run(async () => {
    await clearChat(chat.id, meId);
    toast(t("Chat cleared"), "success");
  });
}

/**
 * Works like clear but passes true as well, and leaves the page afterwards.
 */
async function remove({ chat, meId, title, run, isInFront }: InfoPage) {
  if (!(await confirmDeletion(chat, title))) return;
  await run(async () => {
    await clearChat(chat.id, meId, true);
    toast(t("Chat deleted"), "success");
    // Asked only now, since the person may have moved on during the wait and shouldn't be pulled
    // away from there.
    if (isInFront()) backToChats();
  });
}

async function leave({ chat, meId, members, usersById, rights, run, isInFront }: InfoPage) {
  Keyboard.dismiss(); // a new name that is still in its field is saved now: later it would be refused
  // Only an owner hands the group on. For others, and for an owner without a successor, value
  // stays undefined and the shorter message is shown.
  const successor = rights.role === "owner" ? nextOwner(members, meId) : undefined;
  // A successor whose user record isn't at hand is called "the longest member" in the question.
  const value = successor && (usersById.get(successor.userId)?.displayName ?? t("the longest member"));
  const isSure = await confirm({
    title: t("Leave group?"),
    message: value
      ? t("You will stop receiving messages from this group, and {value} becomes its owner.", { value })
      : t("You will stop receiving messages from this group."),
    action: t("Leave"),
    destructive: true,
  });
  if (!isSure) return;
  await run(async () => {
    await api.conversations.leave(chat.id).catch((error) => {
      // Who has left already is refused: the first answer got lost.
      if (!(error instanceof ApiError && error.code === "forbidden")) throw error;
    });
    // Also reached when the service answered "forbidden", so a repeated attempt ends like a first
    // one. Other errors are thrown on to run and keep the page open.
    if (isInFront()) backToChats();
  });
}

function backToChats() {
  // Closes the pages above the list instead of putting a second list on top.
  router.dismissTo("/chats");
}
