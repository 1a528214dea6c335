import type { Conversation } from "../db/conversationQueries";
import type { User } from "../db/peopleQueries";
import { Avatar, GroupAvatar, NoteAvatar } from "../ui/Avatar";

interface ChatPictureProps {
  item: {
    conversation: Pick<Conversation, "id" | "kind" | "avatarBlobId" | "noteToSelf">;
    memberIds: readonly string[];
  };
  title: string;
  usersById: ReadonlyMap<string, User>;
  meId: string;
  size: number;
  /** Of the other person in a direct chat. */
  presence?: "online" | "typing" | null;
  /** Around a single picture. */
  ring?: boolean;
}

/** The picture of a group or of whom the chat is with, the same wherever the chat is shown. */
export function ChatPicture({ item, title, usersById, meId, size, presence, ring }: ChatPictureProps) {
  const { id, kind, avatarBlobId, noteToSelf } = item.conversation;
  const otherIds = item.memberIds.filter((memberId) => memberId !== meId);
  if (noteToSelf) return <NoteAvatar size={size} />;
  if (kind === "group" && (avatarBlobId || otherIds.length === 0)) {
    return <Avatar id={id} name={title} size={size} avatarBlobId={avatarBlobId} ring={ring} />;
  }
  if (kind === "group") {
    const others = otherIds.map((otherId) => usersById.get(otherId));
    return (
      <GroupAvatar
        ids={otherIds}
        names={others.map((other) => other?.displayName ?? "?")}
        size={size}
        avatarBlobIds={others.map((other) => other?.avatarBlobId)}
      />
    );
  }
  return (
    <Avatar
      id={otherIds[0] ?? id}
      name={title}
      size={size}
      avatarBlobId={usersById.get(otherIds[0])?.avatarBlobId}
      presence={presence}
      ring={ring}
    />
  );
}
