import { ClientFrame } from "../src/model/clientFrames";
import { isJsonObject } from "../src/model/json";
import { LIMITS } from "../src/model/limits";
import { accountEndpoints } from "./accounts/accounts";
import { deviceEndpoints, deviceOfToken, noteSeen, takeTicket } from "./accounts/devices";
import { inviteEndpoints } from "./accounts/invites";
import { linkEndpoints, unusedComputers } from "./accounts/links";
import { passkeyEndpoints } from "./accounts/passkeys";
import { securityEndpoints } from "./accounts/security";
import { type Asker, Change } from "./Change";
import { type Connection, Connections, type Link } from "./Connections";
import { callTimes } from "./calls/calling";
import { callLinkEndpoints } from "./calls/callLinks";
import { callEndpoints, callFrames } from "./calls/calls";
import { RunningCalls } from "./calls/RunningCalls";
import { communityEndpoints } from "./chats/communities";
import { directChatEndpoints } from "./chats/directChats";
import { groupEndpoints } from "./chats/groups";
import { inviteLinkEndpoints } from "./chats/inviteLinks";
import { ownSettingEndpoints } from "./chats/ownSettings";
import { chatSettingEndpoints } from "./chats/settings";
import type { DueWork } from "./dueWork";
import type { Endpoint, Question } from "./endpoint";
import { checked, Failure } from "./failure";
import { keyBackupEndpoints } from "./keys/backup";
import { handoffEndpoints } from "./keys/handoffs";
import { keyShareEndpoints, keyShareFrames } from "./keys/keyShares";
import { publishedKeyEndpoints } from "./keys/publishedKeys";
import { liveKeyEndpoints } from "./locations/liveKeys";
import { positionEndpoints } from "./locations/positions";
import { shareExpiry, sharingEndpoints } from "./locations/sharing";
import { liveKeyAsking } from "./locations/wantedKeys";
import { gifEndpoints } from "./media/gifs";
import { mediaEndpoints } from "./media/media";
import { viewOnceEndpoints } from "./media/viewOnce";
import { MESSAGES } from "./messages";
import { changingFrames } from "./messaging/changing";
import { messageExpiry } from "./messaging/expiry";
import { historyEndpoints } from "./messaging/history";
import { markEndpoints, markFrames } from "./messaging/marks";
import { reactionFrames } from "./messaging/reactions";
import { scheduledEndpoints, scheduledSending } from "./messaging/scheduled";
import { sendingEndpoints, sendingFrames } from "./messaging/sending";
import { typingFrames } from "./messaging/typing";
import { momentKeyEndpoints } from "./moments/momentKeys";
import { momentEndpoints, momentExpiry } from "./moments/moments";
import { momentKeyAsking } from "./moments/wantedKeys";
import { blockEndpoints } from "./people/blocks";
import { presenceFrames, watchPresence } from "./people/presence";
import { checklistFrames } from "./plans/checklist";
import { expenseFrames } from "./plans/expenses";
import { planEndpoints, planFrames } from "./plans/plans";
import { testPushEndpoints } from "./pushes/testPush";
import { recallAnswer, rememberAnswer } from "./repeats";
import { reportEndpoints } from "./reports/reports";
import { createRouter } from "./routes";
import { defaultSettings } from "./settings";
import type { Store } from "./store";
import { syncFrames } from "./sync/hello";
import { expectResyncs } from "./sync/resyncs";

const endpoints = [
  ...accountEndpoints,
  ...deviceEndpoints,
  ...inviteEndpoints,
  ...linkEndpoints,
  ...passkeyEndpoints,
  ...securityEndpoints,
  ...publishedKeyEndpoints,
  ...keyShareEndpoints,
  ...keyBackupEndpoints,
  ...handoffEndpoints,
  ...directChatEndpoints,
  ...groupEndpoints,
  ...chatSettingEndpoints,
  ...ownSettingEndpoints,
  ...inviteLinkEndpoints,
  ...communityEndpoints,
  ...sendingEndpoints,
  ...historyEndpoints,
  ...markEndpoints,
  ...scheduledEndpoints,
  ...planEndpoints,
  ...mediaEndpoints,
  ...viewOnceEndpoints,
  ...gifEndpoints,
  ...blockEndpoints,
  ...callEndpoints,
  ...callLinkEndpoints,
  ...momentEndpoints,
  ...momentKeyEndpoints,
  ...sharingEndpoints,
  ...liveKeyEndpoints,
  ...positionEndpoints,
  ...testPushEndpoints,
  ...reportEndpoints,
];

/** The endpoint for a method and a path after "/v1". */
export const findEndpoint = createRouter(endpoints);

const frames = [
  ...syncFrames,
  ...keyShareFrames,
  ...sendingFrames,
  ...changingFrames,
  ...reactionFrames,
  ...markFrames,
  ...typingFrames,
  ...presenceFrames,
  ...callFrames,
  ...planFrames,
  ...expenseFrames,
  ...checklistFrames,
];

/** What time brings about by itself. */
const dueWork: DueWork[] = [
  messageExpiry,
  scheduledSending,
  unusedComputers,
  callTimes,
  momentExpiry,
  momentKeyAsking,
  shareExpiry,
  liveKeyAsking,
];

const frameHandlers = new Map(frames.map((handler) => [handler.type, handler]));

/**
 * All rules of the service. It knows neither HTTP nor sockets nor the machine's clock: `createService` puts
 * those around it, and tests run many of them side by side on a time of their own.
 */
export class Service {
  readonly connections = new Connections();
  readonly settings = defaultSettings();
  readonly calls = new RunningCalls();
  /** Tests put the service's clock forward. */
  timeShiftMs = 0;
  /** Called after every change: something may be due earlier than before. */
  onChange?: () => void;

  constructor(
    readonly store: Store,
    private readonly clock: () => number,
  ) {
    expectResyncs(store);
  }

  now(): number {
    return this.clock() + this.timeShiftMs;
  }

  /** One change, told to everybody concerned once it is stored. */
  change<Result>(work: (change: Change) => Result): Result {
    const change = new Change(this.store, this.connections, this.now(), this.settings, this.calls);
    const result = this.store.transaction(() => work(change));
    change.deliver();
    this.calls.watch(this.connections, change.now);
    this.onChange?.();
    return result;
  }

  /** When `runDue` next has something to do; null while nothing waits. */
  nextDue(): number | null {
    const times = dueWork.map(({ nextAt }) => nextAt(this.store, this.calls)).filter((at) => at !== null);
    return times.length > 0 ? Math.min(...times) : null;
  }

  runDue() {
    for (const { run } of dueWork) this.change(run);
  }

  signedInDevice(token: string | undefined): Asker {
    const asker = token && deviceOfToken(this.store, token);
    if (!asker) throw new Failure("unauthorized", MESSAGES.badToken);
    return asker;
  }

  /** Answers a REST request: a record, a `FileAnswer`, or nothing. */
  answer(endpoint: Endpoint, token: string | undefined, question: Question<unknown>): unknown {
    const asker = endpoint.isOpen ? null : this.signedInDevice(token);
    return this.change((change) => endpoint.answer(change, asker, question));
  }

  /** The device behind a socket's token or ticket. */
  admit({ token, ticket }: { token?: string; ticket?: string | null }): Asker {
    const asker = ticket ? takeTicket(this.store, ticket, this.now()) : this.signedInDevice(token);
    if (!asker) throw new Failure("unauthorized", MESSAGES.badToken);
    return asker;
  }

  connect(asker: Asker, link: Link): Connection {
    return this.change((change) =>
      watchPresence(change, asker.userId, () => this.connections.open(asker, "", link)),
    );
  }

  disconnect(connection: Connection) {
    this.change((change) => {
      noteSeen(change, connection.deviceId);
      watchPresence(change, connection.userId, () => this.connections.forget(connection.id));
    });
  }

  receive(connection: Connection, text: string) {
    if (!this.connections.has(connection.id)) return; // signed out, and still talking
    const sent = parse(text);
    const ref = refOf(sent);
    try {
      const frame = checked(ClientFrame, sent);
      // A "hello" names every chat, however many there are.
      if (text.length > LIMITS.MAX_WS_FRAME_BYTES && frame.type !== "hello") {
        throw new Failure("payload_too_large", MESSAGES.tooLarge);
      }
      const handler = frameHandlers.get(frame.type);
      if (!handler) throw notBuilt(frame.type);
      this.change((change) => {
        const answer =
          (ref && recallAnswer(this.store, connection.deviceId, ref)) ||
          handler.handle(change, connection, frame) ||
          {};
        if (!ref) return;
        rememberAnswer(this.store, connection.deviceId, ref, answer, change.now);
        change.reply(connection.id, { type: "ok", ref, ...answer });
      });
    } catch (error) {
      const { code, message } = asFailure(error);
      if (ref) this.connections.toConnection(connection.id, { type: "error", ref, code, message });
    }
  }
}

/** What the caller is told of an error; a fault of the service itself also shows in its log. */
export function asFailure(error: unknown): Failure {
  if (error instanceof Failure) return error;
  console.error(error);
  return new Failure("internal", MESSAGES.somethingWrong);
}

/** Undefined for what is not JSON: no frame passes as that. */
function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** Also a frame that is refused has a sender who waits. */
function refOf(frame: unknown): string | null {
  const ref = isJsonObject(frame) ? frame.ref : undefined;
  return typeof ref === "string" && ref.length <= 64 ? ref : null;
}

function notBuilt(type: string) {
  console.warn(`The frame "${type}" is not built yet`);
  return new Failure("bad_request", MESSAGES.notFound);
}
