/*
 * Names the rights that a group can give out and the two answers each can have, and reads how one
 * chat has them set. The tables hold wording and icons only. The values in force come from
 * `useGroupRights`, which joins the stored settings with what the chat itself carries.
 */
import type { SteadyChat } from "../chats/chatFacts";
import { chatSettings } from "../db/chatRights";
import { useDbQuery } from "../db/liveQuery";
import { msg } from "../foundation/i18n";
import type { UpdatePermissionsRequest } from "../model/conversations";
import type { WhoCan } from "../model/enumerations";
import type { IconName } from "../ui/Icon";

/**
 * Follows the request's fields, so a field added there becomes a right here as well. The compiler
 * does not ask for its row in `PERMISSION_ROWS`.
 */
export type GroupRight = keyof UpdatePermissionsRequest;

interface RightTexts {
  right: GroupRight;
  label: string;
  question: string;
  icon: IconName;
}

/** What admins decide about, in the order of the page. */
export const PERMISSION_ROWS: readonly RightTexts[] = [
  {
    right: "postMessages",
    label: msg("Send messages"),
    question: msg("Who can send messages"),
    icon: "chatbubble-outline",
  },
  {
    right: "addMembers",
    label: msg("Add members"),
    question: msg("Who can add members"),
    icon: "person-add-outline",
  },
  {
    right: "editInfo",
    label: msg("Edit group info"),
    question: msg("Who can edit the group info"),
    icon: "create-outline",
  },
  {
    right: "pinMessages",
    label: msg("Pin messages"),
    question: msg("Who can pin messages"),
    icon: "pin-outline",
  },
];

export const WHO_CAN_CHOICES: readonly { value: WhoCan; label: string; icon: IconName }[] = [
  { value: "everyone", label: msg("Everyone"), icon: "people-outline" },
  { value: "admins", label: msg("Only admins"), icon: "shield-checkmark-outline" },
];

/** As they are set now. */
export function useGroupRights({ id, postMessages }: SteadyChat): Record<GroupRight, WhoCan> {
  // `postMessages` is taken from the chat that was passed in and spread last, so it wins over a
  // value of that name in the settings.
  const { permissions } = useDbQuery((db) => chatSettings(db, id), [id], ["conversations"]);
  return { ...permissions, postMessages };
}
