import { useEffect, useEffectEvent, useRef, useState } from "react";
import { api } from "../foundation/endpoints";
import { errorMessage } from "../foundation/errorMessage";
import { t } from "../foundation/i18n";
import { tell } from "../ui/ask";

export interface InviteLink {
  /** Null while the link is off, undefined while it is asked for. */
  token: string | null | undefined;
  isBusy: boolean;
  /** Makes a new link, which ends the one before, or turns it off. */
  change(create: boolean): Promise<void>;
}

/** The group's link, asked for each time the sheet opens. */
export function useInviteLink(conversationId: string, visible: boolean, onClose: () => void): InviteLink {
  const [token, setToken] = useState<InviteLink["token"]>();
  const [isBusy, setBusy] = useState(false);
  /** Whatever was asked before the last change, or for an earlier opening, answers with an old link. */
  const latest = useRef(0);

  const load = useEffectEvent(async (id: string) => {
    const turn = ++latest.current;
    setToken(undefined);
    try {
      const answer = await api.conversations.inviteLink(id);
      if (turn === latest.current) setToken(answer.token);
    } catch (error) {
      if (turn !== latest.current) return;
      onClose();
      void tell(t("Could not open the group link"), errorMessage(error));
    }
  });
  useEffect(() => {
    if (!visible) return;
    void load(conversationId);
    return () => void latest.current++;
  }, [conversationId, visible]);

  /** While this phone knows of no link, another member may have made one, and shared it already. */
  const othersLink = async () => {
    return token === null ? (await api.conversations.inviteLink(conversationId)).token : null;
  };
  const change = async (create: boolean) => {
    setBusy(true);
    try {
      let changed: string | null = null;
      if (create)
        changed = (await othersLink()) ?? (await api.conversations.newInviteLink(conversationId)).token;
      else await api.conversations.deleteInviteLink(conversationId);
      latest.current++;
      setToken(changed);
    } catch (error) {
      void tell(t("Could not change the group link"), errorMessage(error));
    } finally {
      setBusy(false);
    }
  };
  return { token, isBusy, change };
}
