import { create } from "zustand";
import { t } from "../foundation/i18n";

export interface AskButton<Key extends string = string> {
  key: Key;
  label: string;
  style?: "cancel" | "destructive";
}

export interface Question<Key extends string = string> {
  title: string;
  message?: string;
  /** Given, there is a field for the password. The last button is for whoever has typed it. */
  onPassword?: (typed: string) => void;
  buttons: AskButton<Key>[];
}

interface Asked {
  id: number;
  question: Question;
  answer(key: string | null): void;
}

interface AskStore {
  /** The first is on screen, the others wait for its answer. */
  asked: Asked[];
}

export const useAskStore = create<AskStore>()(() => ({ asked: [] }));

let lastId = 0;

/** The key of the button that was chosen; null when the user went back. */
export function ask<Key extends string>(question: Question<Key>): Promise<Key | null> {
  return new Promise((resolve) => {
    const id = ++lastId;
    const answer = (key: string | null) => {
      useAskStore.setState(({ asked }) => ({ asked: asked.filter((other) => other.id !== id) }));
      resolve(key as Key | null);
    };
    useAskStore.setState(({ asked }) => ({ asked: [...asked, { id, question, answer }] }));
  });
}

interface Confirmation extends Pick<Question, "title" | "message" | "onPassword"> {
  /** What the button that does it says. */
  action: string;
  destructive?: boolean;
}

/** Asks before something is done, with "Cancel" as the way out. */
export async function confirm({ action, destructive, ...question }: Confirmation): Promise<boolean> {
  const answer = await ask({
    ...question,
    buttons: [
      { key: "cancel", label: t("Cancel"), style: "cancel" },
      { key: "do", label: action, style: destructive ? "destructive" : undefined },
    ],
  });
  return answer === "do";
}

/** A notice that only needs to be seen. */
export async function tell(title: string, message?: string): Promise<void> {
  await ask({ title, message, buttons: [{ key: "ok", label: t("OK") }] });
}
