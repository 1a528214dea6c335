import { createContext, useContext } from "react";
import type { ChatFacts, SteadyChat, SteadyMember } from "../chats/chatFacts";
import type { ConversationView } from "../model/views";
import type { ReportTarget } from "../people/reportTarget";
import type { GroupRight } from "./groupRights";

/** The chat whose details are shown. */
export interface ChatInfo extends Omit<ChatFacts, "conversation" | "isReadOnly"> {
  chat: SteadyChat;
  meId: string;
  /** Those in the chat now. */
  currentMembers: readonly SteadyMember[];
  /** Whom a direct chat is with, even when this phone knows nothing else of them. */
  otherId: string | undefined;
  /** A group that I am still in. */
  isActiveGroup: boolean;
  canEditGroup: boolean;
  canSetExpiry: boolean;
}

/** What is open over the page; never two at once. */
export type OpenSheet =
  | {
      name:
        | "photo"
        | "welcome"
        | "expiry"
        | "notifications"
        | "wallpaper"
        | "addMember"
        | "inviteLink"
        | "export";
    }
  | { name: "right"; right: GroupRight }
  | { name: "member"; userId: string }
  | { name: "report"; user: ReportTarget["user"] };

export interface InfoPage extends ChatInfo {
  /** Ask after a wait, before leading anywhere. */
  isInFront(): boolean;
  sheet: OpenSheet | null;
  show(sheet: OpenSheet | null): void;
  /** Something that `run` was given is under way. */
  isBusy: boolean;
  /**
   * Does one change after the other, and tells when one fails. Answers whether it was done. All the others wait for
   * it, so it waits for requests and for nothing that has no time limit.
   */
  run(change: () => Promise<unknown>): Promise<boolean>;
  /** The same for a request that the service answers with the changed chat. */
  save(request: () => Promise<ConversationView>, done?: string): Promise<boolean>;
}

export const InfoPageContext = createContext<InfoPage | null>(null);

/** For everything on the details page of a chat. */
export function useInfoPage(): InfoPage {
  const page = useContext(InfoPageContext);
  if (!page) throw new Error("Only inside a chat's details");
  return page;
}
