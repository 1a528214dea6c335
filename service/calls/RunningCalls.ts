import type { CallState } from "../../src/model/callState";
import type { CallKeyShare } from "../../src/model/clientFrames";
import type { CallKind } from "../../src/model/enumerations";
import { uuidv7 } from "../../src/model/ids";
import { LIMITS } from "../../src/model/limits";
import { ringIdOf } from "../../src/model/ringId";
import type { Connections } from "../Connections";
import { Doors } from "./Doors";

/** Who is gone for longer is out of the call. */
export const COME_BACK_WITHIN_MS = 30_000;

/** Where sound and pictures go. What stands elsewhere doesn't tell who is there. */
export type MediaRooms = {
  /** Null where nobody can tell. */
  peopleIn(room: string): string[] | null;
  remove(room: string, userId: string): void;
  end(room: string): void;
};

type NewCall = Pick<CallState, "conversationId" | "kind" | "startedBy" | "startedAt" | "e2ee">;

export class RunningCall {
  readonly id: string;
  readonly conversationId: string;
  readonly kind: CallKind;
  readonly startedBy: string;
  readonly startedAt: string;
  readonly e2ee: CallState["e2ee"];
  answeredAt: string | null = null;
  readonly participants = new Set<string>();
  /** By participant, the device that joined last. */
  readonly joinedWith = new Map<string, string>();
  readonly ringing = new Set<string>();
  readonly reached = new Set<string>();
  readonly declined = new Set<string>();
  readonly busy = new Set<string>();
  /** When each was last rung. */
  readonly rungAt = new Map<string, string>();
  /** Everybody who ever was in it. */
  readonly tookPart = new Set<string>();
  /** When people were last out of it. What let them into its media room before does so no more. */
  readonly leftAt = new Map<string, number>();
  /** Since when participants can't be reached. */
  readonly missingSince = new Map<string, number>();
  /** The keys of its media, by the device for which they are sealed. */
  readonly keys = new Map<string, CallKeyShare[]>();

  constructor({ conversationId, kind, startedBy, startedAt, e2ee }: NewCall, now: number) {
    this.id = uuidv7(now);
    this.conversationId = conversationId;
    this.kind = kind;
    this.startedBy = startedBy;
    this.startedAt = startedAt;
    this.e2ee = e2ee;
  }

  state(isOver = false): CallState {
    return {
      conversationId: this.conversationId,
      callId: this.id,
      kind: this.kind,
      state: isOver ? "ended" : this.answeredAt ? "active" : "ringing",
      startedBy: this.startedBy,
      startedAt: this.startedAt,
      answeredAt: this.answeredAt,
      participants: [...this.participants],
      ringing: [...this.ringing],
      reached: [...this.reached],
      declined: [...this.declined],
      busy: [...this.busy],
      e2ee: this.e2ee,
      rungAt: Object.fromEntries(this.rungAt),
    };
  }

  ringIdFor(userId: string): string {
    return ringIdOf(this.id, this.startedAt, this.rungAt.get(userId));
  }

  ringsUntil(userId: string): number {
    return Date.parse(this.rungAt.get(userId)!) + LIMITS.CALL_RING_TIMEOUT_MS;
  }
}

/** The calls of this moment. They live as long as the process: nobody talks through a restart. */
export class RunningCalls {
  rooms: MediaRooms | null = null;
  readonly doors = new Doors();
  private readonly byChat = new Map<string, RunningCall>();

  get all(): RunningCall[] {
    return [...this.byChat.values()];
  }

  in(conversationId: string): RunningCall | undefined {
    return this.byChat.get(conversationId);
  }

  withId(callId: string): RunningCall | undefined {
    return this.all.find(({ id }) => id === callId);
  }

  joinedBy(userId: string): RunningCall | undefined {
    return this.all.find(({ participants }) => participants.has(userId));
  }

  add(call: RunningCall) {
    this.byChat.set(call.conversationId, call);
  }

  forget({ conversationId }: RunningCall) {
    this.byChat.delete(conversationId);
  }

  /** Notes who is gone since when. Somebody can be connected and still have lost the call, as after a reload. */
  watch(connections: Connections, now: number) {
    for (const { id, participants, missingSince } of this.byChat.values()) {
      const inRoom = this.rooms?.peopleIn(id);
      for (const userId of missingSince.keys()) if (!participants.has(userId)) missingSince.delete(userId);
      for (const userId of participants) {
        // Who is heard is there, though the app's own connection may take longer to come back.
        const isHere = inRoom?.includes(userId) ?? connections.ofUser(userId).length > 0;
        if (isHere) missingSince.delete(userId);
        else if (!missingSince.has(userId)) missingSince.set(userId, now);
      }
    }
  }

  /** When somebody stops ringing or is out of a call, unless something happens before. */
  nextDue(): number | null {
    const times = this.all.flatMap((call) => [
      ...[...call.ringing].map((userId) => call.ringsUntil(userId)),
      ...[...call.missingSince.values()].map((since) => since + COME_BACK_WITHIN_MS),
    ]);
    return times.length > 0 ? Math.min(...times) : null;
  }
}
