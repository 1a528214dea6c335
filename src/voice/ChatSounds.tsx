import { createContext, type ReactNode, use, useEffect, useState } from "react";
import { db } from "../db/connection";
import { getMessage } from "../db/messageQueries";
import { Sound } from "./Sound";
import { usePauseWhenHidden } from "./useSound";

/** By message id. */
const Sounds = createContext<Map<string, Sound> | null>(null);

/** Around the messages of a chat: a voice message is heard on while its row is scrolled out of sight. */
export function ChatSounds({ children }: { children: ReactNode }) {
  const [sounds] = useState(() => new Map<string, Sound>());
  useEffect(() => {
    return () => {
      for (const sound of sounds.values()) sound.release();
    };
  }, [sounds]);
  usePauseWhenHidden(() => {
    for (const sound of sounds.values()) sound.pause();
  });
  return <Sounds value={sounds}>{children}</Sounds>;
}

const REPORT_MS = 250;

/** The sound of a message for as long as its row lives, or is heard. */
export function useMessageSound(messageId: string): Sound {
  const sounds = use(Sounds);
  const [sound] = useState(() => sounds?.get(messageId) ?? new Sound(REPORT_MS));
  useEffect(() => {
    sounds?.set(messageId, sound);
    return () => {
      if (sounds && sound.isPlaying && isInChat(messageId)) return;
      sounds?.delete(messageId);
      sound.release();
    };
  }, [sounds, messageId, sound]);
  return sound;
}

/** Deleted, it has no button any more that would stop it. */
function isInChat(messageId: string): boolean {
  const message = getMessage(db, messageId);
  return message !== undefined && !message.hiddenLocally && message.deletedAt === null;
}
