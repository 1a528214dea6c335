/** Who doesn't ask any more has gone. */
const PATIENCE_MS = 10_000;

type Guest = { userId: string; since: number; askedAt: number; decision: "none" | "admitted" | "refused" };

/** The waiting rooms of call links whose makers let people in one by one. */
export class Doors {
  private readonly guests = new Map<string, Map<string, Guest>>();

  /** Whoever was let in stays so until the call is empty; a refusal is told once. */
  knock(
    linkId: string,
    userId: string,
    now: number,
    isCallOn: boolean,
  ): "new" | "waiting" | "admitted" | "refused" {
    const guests = this.guests.get(linkId) ?? new Map<string, Guest>();
    this.guests.set(linkId, guests);
    const guest = guests.get(userId);
    if (guest?.decision === "refused") {
      guests.delete(userId);
      return "refused";
    }
    if (guest?.decision === "admitted") {
      const isFresh = guest.askedAt + PATIENCE_MS > now;
      guest.askedAt = now;
      if (isCallOn || isFresh) return "admitted";
      guests.delete(userId);
    }
    const isWaiting = guest?.decision === "none" && guest.askedAt + PATIENCE_MS > now;
    if (isWaiting) guest.askedAt = now;
    else guests.set(userId, { userId, since: now, askedAt: now, decision: "none" });
    return isWaiting ? "waiting" : "new";
  }

  waitingAt(linkId: string, now: number): Guest[] {
    const guests = [...(this.guests.get(linkId)?.values() ?? [])];
    return guests.filter(({ decision, askedAt }) => decision === "none" && askedAt + PATIENCE_MS > now);
  }

  decide(linkId: string, userId: string, isAdmitted: boolean) {
    const guest = this.guests.get(linkId)?.get(userId);
    if (guest) guest.decision = isAdmitted ? "admitted" : "refused";
  }

  close(linkId: string) {
    this.guests.delete(linkId);
  }
}
