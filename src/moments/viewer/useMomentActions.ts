/*
 * Gives the moment on screen its actions: reacting, seeing its viewers, replying in a chat and
 * deleting it. They share one cover state, which says what lies over the moment, so opening one
 * thing replaces another. Without a moment these actions do nothing. Failures of reacting, loading
 * viewers and deleting are told to the person here, and a deletion is passed on through onDropped.
 */
import { eq } from "drizzle-orm";
import { useRef, useState } from "react";
import { db } from "../../db/connection";
import { moments } from "../../db/schema/places";
import { accountInUse } from "../../foundation/accountInUse";
import { api } from "../../foundation/endpoints";
import { errorMessage } from "../../foundation/errorMessage";
import { t } from "../../foundation/i18n";
import { ourAnswer } from "../../foundation/ourAnswer";
import { goToChat } from "../../links/goToChat";
import { startDirect } from "../../people/newChat";
import { confirm, tell } from "../../ui/ask";
import { triggerHaptic } from "../../ui/haptics";
import { toast } from "../../ui/toast";
import { useInFront } from "../../ui/useInFront";
import { removeMoment } from "../removeMoment";
import type { ShownMoment } from "../shownMoments";
import { reactToMoment } from "./reactToMoment";
import type { Viewers } from "./ViewersSheet";

interface Options {
  moment: ShownMoment | undefined;
  meId: string;
  myReaction: string | null;
  /** It was deleted. */
  onDropped: (momentId: string) => void;
}

/** What lies over the moment; its time stands still meanwhile. */
type Cover = "viewers" | "emoji" | "question" | null;

export function useMomentActions({ moment, meId, myReaction, onDropped }: Options) {
  const isInFront = useInFront();
  const [cover, setCover] = useState<Cover>(null);
  const [viewers, setViewers] = useState<Viewers | null>(null);
  const [burst, setBurst] = useState<{ emoji: string; key: number } | null>(null);

  const react = async (picked: string) => {
    if (!moment) return;
    // Picking the reaction that is already there takes it back: with 🔥 set, another 🔥 sends null,
    // and neither burst nor haptic follows.
    const emoji = picked === myReaction ? null : picked;
    if (emoji) {
      // The time as key tells two bursts of the same emoji apart.
      setBurst({ emoji, key: Date.now() });
      triggerHaptic("light");
    }
    await reactToMoment(db, moment.id, emoji).catch((error) => toast(errorMessage(error), "error"));
  };

  // An answer may come when the sheet is closed again, or open for another moment.
  const opening = useRef(0);
  const openViewers = async () => {
    if (!moment) return;
    // Each opening takes the next number, and uncover counts on as well. Opened as 1 and closed
    // again, the counter stands at 2, so the answer to 1 is dropped.
    const mine = ++opening.current;
    setCover("viewers");
    setViewers(null);
    try {
      const answer = ourAnswer(await api.moments.viewers(moment.id), "viewers");
      if (mine === opening.current) setViewers(answer.viewers);
    } catch (error) {
      // A late failure must neither close a newer sheet nor show an alert over it.
      if (mine !== opening.current) return;
      setCover(null);
      void tell(t("Could not load viewers"), errorMessage(error));
    }
  };

  const reply = async () => {
    if (!moment) return;
    const chatId = await startDirect(moment.userId, meId, t("Could not open the chat"));
    // The chat can take a while to start; whoever has left the page by then isn't pulled into it.
    if (chatId && isInFront()) goToChat(chatId, { closesPage: true });
  };

  const remove = async () => {
    if (!moment) return;
    setCover("question");
    const isSure = await confirm({
      title: t("Delete this Moment?"),
      message: t("It disappears for everyone right away."),
      action: t("Delete"),
      destructive: true,
    });
    // The cover stays on while the deletion runs, so the moment's time stands still until it is
    // settled. removeNow catches failures itself, which is why the cover is lifted after those,
    // too.
    if (isSure) await removeNow(moment.id);
    setCover(null);
  };
  const removeNow = async (momentId: string) => {
    const account = accountInUse();
    try {
      await removeMoment(momentId);
      // The account can change during the request. The row, the toast and onDropped are for the
      // one that asked.
      if (!account.isCurrent()) return;
      db.delete(moments).where(eq(moments.id, momentId)).run();
      toast(t("Moment deleted"));
      onDropped(momentId);
    } catch (error) {
      void tell(t("Could not delete"), errorMessage(error));
    }
  };

  return {
    ...{ cover, viewers, burst, react, openViewers, reply, remove },
    pickEmoji: () => setCover("emoji"),
    uncover: () => {
      // Makes an answer that is still on its way count as late.
      opening.current++;
      setCover(null);
    },
    endBurst: () => setBurst(null),
  };
}
