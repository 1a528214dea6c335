/*
 * Chooses what to draw inside a bubble by the kind of message, and tells whether that body ends in
 * running text. Both answers come from the same table entry, so the bubble's small line is placed
 * for the body that is really drawn. State comes before kind: a deleted or undecryptable message
 * is looked up as such, whatever it once held.
 */
import type { ComponentType } from "react";
import type { Message } from "../db/messageQueries";
import type { MessageKind } from "../model/enumerations";
import { ContactCard } from "./ContactCard";
import { CallPlanCard } from "./callPlan/CallPlanCard";
import { CountdownBody } from "./countdown/CountdownBody";
import { GameBody } from "./games/GameBody";
import { FileBody } from "./media/FileBody";
import { MediaBody } from "./media/MediaBody";
import { ViewOncePill } from "./media/ViewOncePill";
import { MeetupBody } from "./meetups/MeetupBody";
import type { MessageBodyProps } from "./messageProps";
import { endsInCaption, endsInWords } from "./messageText";
import { LocationCard } from "./places/LocationCard";
import { PollBody } from "./polls/PollBody";
import { SealedNotice } from "./SealedNotice";
import { contactOf } from "./sharedContact";
import { TextBody } from "./TextBody";
import { VoiceBody } from "./voice/VoiceBody";
import { WordsBody } from "./WordsBody";

interface BodyKind {
  Body: ComponentType<MessageBodyProps>;
  /** Whether the last line is running text with `end` behind it. There the small line stands beside the words. */
  endsInText?: (message: Message) => boolean;
}

/** What stands in the bubble. A new kind of message adds its entry here; without one it is put into words. */
const BODIES: Partial<Record<MessageKind | "system" | "deleted" | "sealed" | "contact", BodyKind>> = {
  deleted: { Body: WordsBody, endsInText: endsInWords },
  sealed: { Body: SealedNotice },
  text: { Body: TextBody, endsInText: endsInWords },
  contact: { Body: ContactCard },
  image: { Body: MediaBody, endsInText: endsInCaption },
  video: { Body: MediaBody, endsInText: endsInCaption },
  viewonce: { Body: ViewOncePill },
  audio: { Body: VoiceBody },
  file: { Body: FileBody, endsInText: endsInCaption },
  poll: { Body: PollBody },
  game: { Body: GameBody },
  countdown: { Body: CountdownBody },
  callplan: { Body: CallPlanCard },
  location: { Body: LocationCard },
  meetup: { Body: MeetupBody },
};
/**
 * Treated like text at its end as well, so the small line stands beside the last words here too.
 */
const ANY_OTHER: BodyKind = { Body: WordsBody, endsInText: endsInWords };

export function MessageBody(props: MessageBodyProps) {
  const { Body } = bodyOf(props.message.row.message);
  return <Body {...props} />;
}

/**
 * An entry without the function, such as a poll, gives false, and the small line then gets a line
 * of its own.
 */
export function endsInText(message: Message): boolean {
  return bodyOf(message).endsInText?.(message) ?? false;
}

/**
 * A kind that has no entry in BODIES gives undefined, and ANY_OTHER steps in.
 */
function bodyOf(message: Message): BodyKind {
  return BODIES[whatIn(message)] ?? ANY_OTHER;
}

/**
 * The order matters: a message that is both deleted and undecryptable is shown as deleted. A
 * contact arrives with the kind "text" and is known by its content alone, so it has to be picked
 * out before the kind is used.
 */
function whatIn({ deletedAt, undecryptable, kind, content }: Message) {
  if (deletedAt !== null) return "deleted";
  if (undecryptable) return "sealed";
  return kind === "text" && contactOf(content) ? "contact" : kind;
}
