import { isDiskFull } from "../db/DatabaseError";
import type { OutboxOp } from "../db/schema/queues";
import type { OpaqueContent } from "../model/content";
import type { CallKind } from "../model/enumerations";
import type { SaveChecklistItemInput, SaveExpenseInput, SavePlanInput } from "../model/plans";
import type { ServerFrame } from "../model/serverFrames";
import type { ConversationView } from "../model/views";
import { createSyncAccount, type SyncAccount } from "./account";
import { repeat } from "./clock";
import type {
  EngineState,
  RefusedOperation,
  SyncContext,
  SyncDependencies,
  TransportState,
} from "./dependencies";
import { applyAnsweredView } from "./incoming/applyConversations";
import { CatchUp } from "./incoming/catchUp";
import { dispatch } from "./incoming/dispatch";
import { clearOwn, LOCAL_EXPIRY_TICK_MS } from "./incoming/expiry";
import { History } from "./incoming/history";
import { sweepExpired } from "./incoming/sweepExpired";
import { MessageOps } from "./outgoing/messageOps";
import { Outbox } from "./outgoing/outbox";
import { type OutgoingMessage, Sending } from "./outgoing/sending";
import { hasUploads, UploadQueue } from "./outgoing/uploads";
import { PlanLists } from "./plans/planLists";
import { PlanOps } from "./plans/planOps";
import { ServerClock } from "./serverClock";

const ROOM_WAIT_MS = 10_000;

/** What the person hears of, by the operation that was undone. */
const REFUSED: { [Op in OutboxOp]?: RefusedOperation } = {
  "message.delete": "delete",
  "message.edit": "edit",
  "reaction.set": "reaction",
};

/**
 * Keeps one account's database in step with the service, and carries out what the person does. Every change is
 * written here first and delivered when the connection allows. An engine that was stopped is not started again.
 */
export class SyncEngine {
  state: EngineState = "offline";
  readonly account: SyncAccount;

  private readonly context: SyncContext;
  private readonly outbox: Outbox;
  private readonly uploads: UploadQueue;
  private readonly messages: MessageOps;
  private readonly sending: Sending;
  private readonly plans: PlanOps;
  private readonly planLists: PlanLists;
  private readonly history: History;
  private readonly catchUp: CatchUp;
  private readonly serverClock: ServerClock;
  private isStopped = false;
  private detach: (() => void)[] = [];
  private whenDelivered: (() => void)[] = [];

  constructor(dependencies: SyncDependencies) {
    const { db, clock, meId, e2ee, onRefused } = dependencies;
    this.account = createSyncAccount(meId, e2ee, () => clock.now());
    this.outbox = new Outbox({
      ...dependencies,
      serverNow: () => this.serverNow(),
      awaitsPicture: (messageId) => hasUploads(this.context.db, messageId),
      onSending: (messageId) => this.uploads.giveUpPicture(messageId),
      onSent: (tx, chat, message) => clearOwn(tx, chat, [message], this.account),
      onContentRefused: (messageId) => this.uploads.uploadAgain(messageId),
      onPlanRejected: (conversationId) => void this.planLists.load(conversationId),
      isCatchingUp: () => this.state === "syncing",
      onRefused: ({ op }) => {
        const operation = REFUSED[op];
        if (operation) onRefused(operation);
      },
      onRest: () => this.tellIfDelivered(),
    });
    const { account, outbox } = this;
    this.context = { ...dependencies, account, outbox, isStopped: () => this.isStopped };
    this.uploads = new UploadQueue(this.context);
    this.messages = new MessageOps(this.context, () => this.serverNow());
    this.sending = new Sending(this.context, this.uploads, (id) => this.messages.setTyping(id, false));
    this.plans = new PlanOps(this.context);
    this.planLists = new PlanLists(this.context, () => this.state === "synced");
    this.history = new History(this.context);
    this.catchUp = new CatchUp(this.context, this.history, this.planLists);
    this.serverClock = new ServerClock(clock, db);
  }

  get meId(): string {
    return this.context.meId;
  }

  start() {
    const { transport, clock } = this.context;
    this.detach = [
      transport.onState((state) => this.follow(state)),
      transport.onFrame((frame) => this.handleFrame(frame)),
      repeat(clock, LOCAL_EXPIRY_TICK_MS, () => this.sweepExpired()),
    ];
    if (transport.state === "open") {
      this.follow("open");
    } else {
      this.setState("connecting");
      transport.connect();
    }
    void this.uploads.processUploads();
    this.sweepExpired();
  }

  /** What is under way ends without writing anything more. */
  stop() {
    this.isStopped = true;
    this.outbox.stop();
    this.uploads.stop();
    this.catchUp.stop();
    for (const detach of this.detach) detach();
    this.context.transport.close();
    this.setState("offline");
  }

  /** The service's time, by which messages disappear. */
  serverNow(): number {
    return this.serverClock.now();
  }

  /** Runs this as soon as the service has all that was done here, which may be now. */
  onceDelivered(run: () => void) {
    this.whenDelivered.push(run);
    this.tellIfDelivered();
  }

  /** Called when whatever kept things here may have passed. Never fails. */
  retryNow() {
    try {
      void this.outbox.retryNow();
      this.uploads.retryNow();
    } catch (error) {
      this.context.log("could not try everything again", error); // a full disk, mostly
    }
  }

  setPresence(state: "active" | "background") {
    this.context.transport.send({ type: "presence", state });
  }

  /** Answers how many messages have just expired. */
  sweepExpired(): number {
    return sweepExpired(this.context, this.serverNow());
  }

  /** What the service answered about a chat, outside the socket. */
  storeChat(view: ConversationView) {
    applyAnsweredView(this.context.db, view, this.account);
    this.planLists.loadMissing();
  }

  /** False when the service has nothing older. */
  loadOlderHistory(conversationId: string): Promise<boolean> {
    return this.history.loadOlder(conversationId);
  }

  reloadHistory(conversationId: string, downToSeq: number): Promise<void> {
    return this.history.reload(conversationId, downToSeq);
  }

  sendMessage(message: OutgoingMessage): string {
    return this.sending.sendMessage(message);
  }

  sendMessages(messages: readonly OutgoingMessage[]): string[] {
    return this.sending.sendMessages(messages);
  }

  sendMediaMessage(message: OutgoingMessage): string {
    return this.sendMessage(message);
  }

  retryMessage(messageId: string) {
    this.sending.retryMessage(messageId);
  }

  editMessage(messageId: string, content: OpaqueContent): boolean {
    return this.messages.editMessage(messageId, content);
  }

  deleteMessage(messageId: string) {
    this.messages.deleteMessage(messageId);
  }

  hideMessageLocally(messageId: string) {
    this.messages.hideMessageLocally(messageId);
  }

  toggleReaction(messageId: string, emoji: string) {
    this.messages.toggleReaction(messageId, emoji);
  }

  chooseAnswer(messageId: string, answer: string, prefix: string, toggles?: boolean) {
    this.messages.chooseAnswer(messageId, answer, prefix, toggles);
  }

  setPinned(messageId: string, pinned: boolean) {
    this.messages.setPinned(messageId, pinned);
  }

  toggleStar(messageId: string): boolean {
    return this.messages.toggleStar(messageId);
  }

  markRead(conversationId: string) {
    this.messages.markRead(conversationId);
  }

  setTyping(conversationId: string, isTyping: boolean) {
    this.messages.setTyping(conversationId, isTyping);
  }

  savePlan(plan: SavePlanInput, seen?: SavePlanInput) {
    this.plans.savePlan(plan, seen);
  }

  deletePlan(planId: string) {
    this.plans.deletePlan(planId);
  }

  saveExpense(expense: SaveExpenseInput, seen?: SaveExpenseInput) {
    this.plans.saveExpense(expense, seen);
  }

  deleteExpense(expenseId: string) {
    this.plans.deleteExpense(expenseId);
  }

  saveChecklistItem(item: SaveChecklistItemInput, seen?: SaveChecklistItemInput) {
    this.plans.saveChecklistItem(item, seen);
  }

  deleteChecklistItem(itemId: string) {
    this.plans.deleteChecklistItem(itemId);
  }

  loadPlans(conversationId: string): Promise<void> {
    return this.planLists.load(conversationId);
  }

  // Calls are asked for at once or not at all: nobody wants to ring an hour later.

  async startCall(conversationId: string, kind: CallKind) {
    await this.context.transport.request({ type: "call.start", conversationId, kind });
  }

  async joinCall(conversationId: string) {
    await this.context.transport.request({ type: "call.join", conversationId });
  }

  async leaveCall(conversationId: string) {
    await this.context.transport.request({ type: "call.leave", conversationId });
  }

  async rejectCall(conversationId: string) {
    await this.context.transport.request({ type: "call.reject", conversationId });
  }

  /** For everybody in it. */
  async endCall(conversationId: string) {
    await this.context.transport.request({ type: "call.end", conversationId });
  }

  async ringAgain(conversationId: string, userIds: string[]) {
    await this.context.transport.request({ type: "call.ring", conversationId, userIds });
  }

  /** Lets the caller know that this phone rings. */
  async rangCall(callId: string, ringId?: string | null) {
    await this.context.transport.request({ type: "call.rang", callId, ...(ringId && { ringId }) });
  }

  private follow(state: TransportState) {
    if (state !== "open") {
      this.catchUp.forgetQuestions();
      this.setState(state === "connecting" ? "connecting" : "offline");
      // Nothing else may wake the phone before it is opened again, and a message can go over REST.
      if (state === "closed" && !this.context.appActive()) void this.outbox.drain();
      return;
    }
    this.setState("syncing");
    this.catchUp.sendHello();
    // The service takes a new connection for somebody who is looking.
    if (!this.context.appActive()) this.setPresence("background");
  }

  private handleFrame(frame: ServerFrame): void | Promise<void> {
    const { context, catchUp, serverClock } = this;
    const drop = (error: unknown) => {
      context.log("failed to apply frame", { type: frame.type, error });
      // The events after it may have numbers that stood for others before.
      const isBeginning = frame.type === "snapshot" || (frame.type === "events" && frame.resync);
      if (isBeginning && isDiskFull(error)) this.waitForRoom();
    };
    try {
      const handling = dispatch(frame, { context, catchUp, serverClock, onSynced: () => this.synced() });
      if (handling) return handling.catch(drop).finally(() => this.sendQueued());
    } catch (error) {
      drop(error);
    }
    this.sendQueued();
  }

  private waitForRoom() {
    const { transport, clock, appActive } = this.context;
    transport.close();
    clock.setTimeout(() => {
      if (!this.isStopped && appActive()) transport.connect();
    }, ROOM_WAIT_MS);
  }

  private sendQueued() {
    if (!this.account.hasQueued) return;
    this.account.hasQueued = false;
    void this.outbox.drain();
  }

  private synced() {
    this.setState("synced");
    this.catchUp.finish();
    this.retryNow();
    this.context.onSynced();
  }

  private tellIfDelivered() {
    if (this.whenDelivered.length === 0 || this.isStopped) return;
    if (this.outbox.hasWaiting() || this.uploads.hasWaiting()) return;
    for (const run of this.whenDelivered.splice(0)) run();
  }

  private setState(state: EngineState) {
    if (state === this.state) return;
    this.state = state;
    this.context.onState(state);
  }
}
