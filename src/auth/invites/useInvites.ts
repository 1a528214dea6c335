import { useEffect, useState } from "react";
import { api } from "../../foundation/endpoints";
import { errorMessage } from "../../foundation/errorMessage";
import { t } from "../../foundation/i18n";
import { ourAnswer } from "../../foundation/ourAnswer";
import type { InviteView } from "../../model/account";
import { confirm, tell } from "../../ui/ask";
import { useAttempt } from "../../ui/useAttempt";

export interface NewInvite {
  id: string;
  code: string;
  /** Whom it is for. */
  note: string | null;
}

const isNotIn = (made: InviteView[]) => (invite: InviteView) => made.every(({ id }) => id !== invite.id);

export function useInvites() {
  const [invites, setInvites] = useState<InviteView[]>([]);
  const [created, setCreated] = useState<NewInvite | null>(null);
  const { running, attempt } = useAttempt<"create">();

  useEffect(() => {
    api.invites.list().then(
      // After those that were made before the answer came.
      (answer) => setInvites((made) => [...made, ...(answer?.invites ?? []).filter(isNotIn(made))]),
      () => {}, // making a new one works without the old ones
    );
  }, []);

  const create = (note: string, onCreated: () => void) =>
    attempt("create", async () => {
      try {
        const { code, invite } = ourAnswer(await api.invites.create(note), "code");
        setCreated({ id: invite.id, code, note: invite.note });
        setInvites((shown) => [invite, ...shown]);
        onCreated();
      } catch (error) {
        void tell(t("Could not create an invite"), errorMessage(error));
      }
    });

  const revoke = async (id: string) => {
    const isSure = await confirm({
      title: t("Revoke this invite?"),
      message: t("The code stops working right away."),
      action: t("Revoke"),
      destructive: true,
    });
    if (!isSure) return;
    try {
      await api.invites.revoke(id);
      const revokedAt = new Date().toISOString();
      setInvites((shown) => shown.map((invite) => (invite.id === id ? { ...invite, revokedAt } : invite)));
      setCreated((shown) => (shown?.id === id ? null : shown)); // its code shall not be shared any more
    } catch (error) {
      void tell(t("Could not revoke"), errorMessage(error));
    }
  };

  return { invites, created, isCreating: running !== null, create, revoke };
}
