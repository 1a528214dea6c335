import type { User } from "../../db/peopleQueries";
import { t } from "../../foundation/i18n";
import type { RoomPerson } from "./roomPeople";

type CallFace = Pick<User, "displayName" | "avatarBlobId">;

/** People of a link's call may be unknown to this phone: then the media room has their names. */
export function withRoomNames(
  usersById: ReadonlyMap<string, CallFace>,
  people: readonly Pick<RoomPerson, "id" | "name">[],
): ReadonlyMap<string, CallFace> {
  const unknown = people.filter(({ id }) => !usersById.has(id));
  if (unknown.length === 0) return usersById;
  const faces = new Map(usersById);
  for (const { id, name: inRoom } of unknown) {
    const name = inRoom || t("Someone");
    const displayName = id.startsWith("guest-") ? t("{name} (guest)", { name }) : name;
    faces.set(id, { displayName, avatarBlobId: null });
  }
  return faces;
}
