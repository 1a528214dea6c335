import { msg } from "../foundation/i18n";
import type { IconName } from "../ui/Icon";

export type GroupKind = "group" | "channel" | "community";

interface KindTexts {
  icon: IconName;
  nameIcon: IconName;
  title: string;
  subtitle: string;
  nameLabel: string;
  /** Below the name. */
  hint?: string;
  /** With the number of picked people as its value. */
  create: string;
  nameless: string;
}

export function isGroupKind(name: string | undefined): name is GroupKind {
  return name !== undefined && Object.hasOwn(GROUP_KINDS, name);
}

/** In the order of the menu. */
export const GROUP_KINDS: Readonly<Record<GroupKind, KindTexts>> = {
  group: {
    icon: "people",
    nameIcon: "people-outline",
    title: msg("New group"),
    subtitle: msg("Chat with several friends at once"),
    nameLabel: msg("Group name"),
    create: msg("Create group{value}"),
    nameless: msg("Give the group a name"),
  },
  channel: {
    icon: "megaphone",
    nameIcon: "megaphone-outline",
    title: msg("New channel"),
    subtitle: msg("You post, many follow"),
    nameLabel: msg("Channel name"),
    hint: msg(
      "Only you and the admins you choose post; everyone else follows. Pick some friends now, or share its link later.",
    ),
    create: msg("Create channel{value}"),
    nameless: msg("Give the channel a name"),
  },
  community: {
    icon: "people-circle",
    nameIcon: "people-circle-outline",
    title: msg("New community"),
    subtitle: msg("Groups together under one roof"),
    nameLabel: msg("Community name"),
    hint: msg(
      "Its admins post news here, and its members can join the groups you put in it. Pick some friends now, or share its link later.",
    ),
    create: msg("Create community{value}"),
    nameless: msg("Give the community a name"),
  },
};
