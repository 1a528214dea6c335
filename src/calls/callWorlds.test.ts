/*
 * Plays calls in seeded, simulated worlds and lists what went wrong in each; an empty list passes.
 * The phones keep their calls in real call stores, while a small model of the media room decides
 * whose session counts and tells the service who is heard. Random taps and faults come first, then
 * the world comes to rest and the phones' view is compared with the service's. At last everybody
 * hangs up, and no call may be left. keepTime brings room, stores and service together once a
 * second.
 */
import { afterAll, expect, test } from "vitest";
import type { AppDatabase } from "../db/handle";
import type { CallState } from "../model/callState";
import type { SyncDependencies } from "../sync/dependencies";
import { comeToRest } from "../sync/testing/worlds/ending";
import type { Phone } from "../sync/testing/worlds/Phone";
import { SeededRandom } from "../sync/testing/worlds/SeededRandom";
import { simulate } from "../sync/testing/worlds/simulated/simulate";
import { World } from "../sync/testing/worlds/World";
import { WorldRunner } from "../sync/testing/worlds/WorldRunner";
import { createCallStore, isTakenOut, selectJoined } from "./callStore";

// People who call each other on bad days, some with two devices. Who talks to whom is what the service, the media room
// and each phone make of it together.

const WORLDS = 60;
const STEPS = 20;
const BAD_DAYS = { "socket drops": 4, "answer gets lost": 2, "phone is offline": 2, "app dies": 3 };
const CALL_FRAMES = ["call.start", "call.join", "call.leave", "call.reject"];
/** Longer than any ring, and than the service waits for somebody who is gone. */
const SETTLED_MS = 80_000;
/**
 * A phone counts as present in the media room only after it has been joined for this long.
 */
const CONNECTS_WITHIN_MS = 1000;
/** A call that this phone has joined and that no news name isn't there. */
const GONE_AFTER_MS = 20_000;
/** So long after a lost answer, news can still say that the service has heard. */
const NEWS_WITHIN_S = 10;

const runner = new WorldRunner();
afterAll(() => runner.close());

type Calls = ReturnType<typeof createCallStore>;
/**
 * Stands in for a phone whose app isn't running: it has joined nothing and knows of no calls.
 */
const NO_CALLS = createCallStore().getState();

async function play(seed: number): Promise<string[]> {
  const chance = new SeededRandom(seed);
  const { giveTimeBack, ...setting } = simulate(seed, chance);
  /** Each run of an app knows nothing of the one before. */
  const storeOf = new WeakMap<AppDatabase, Calls>();
  const sabotage = (dependencies: SyncDependencies) => {
    const store = createCallStore();
    storeOf.set(dependencies.db, store);
    const { apply, replaceAll, setJoined, noteFirstNews } = store.getState();
    // Has to run before apply and replaceAll, as in callNews. isTakenOut compares the news with
    // the participants still held: with ana and ben held and only ana in the news, ben is out.
    // Once the news is applied, that difference is gone.
    const followJoined = (news: CallState[]) => {
      if (isTakenOut(store.getState(), news, dependencies.meId)) setJoined(null);
      else noteFirstNews(news, dependencies.meId);
    };
    return {
      ...dependencies,
      onCallState(call: CallState) {
        followJoined([call]);
        apply(call);
      },
      onCallsSnapshot(calls: CallState[]) {
        followJoined(calls);
        replaceAll(calls);
      },
    };
  };
  const options = { isSealed: false, hasTablet: seed % 2 === 0, disappears: false };
  const world = new World({ ...setting, sabotage }, chance, runner.folder, options);
  const { clock, host } = setting;
  const callsOf = ({ app }: Phone) => (app ? storeOf.get(app.db)!.getState() : NO_CALLS);
  // Collects what must not happen at any moment, since the comparison at the end would no longer
  // show it.
  const faults = new Set<string>();
  /** By person, the device with which they last entered a call, until they end it there. */
  const chosen = new Map<string, { phone: Phone; chat: string }>();

  /** By person and room, the session that came last. Those before it are turned away, also when they come back. */
  const sessions = new Map<string, string>();
  const known = new Set<string>();
  // The place is the person and the call, so two devices of one person compete for it. The name
  // holds joinedAt, so that leaving and joining again makes a new session. The clock must run on
  // the same time as Date.now, from which the store takes joinedAt.
  const sessionOf = (phone: Phone) => {
    const calls = callsOf(phone);
    const call = selectJoined(calls);
    if (!call || phone.app!.line.isOffline || clock.now() - calls.joinedAt < CONNECTS_WITHIN_MS) return null;
    return { call, place: `${phone.userId} ${call.callId}`, name: `${phone.name} ${calls.joinedAt}` };
  };
  const comeToRooms = () => {
    for (const phone of world.phones) {
      const { joinedConversationId, joinedAt, setJoined, ...calls } = callsOf(phone);
      // As the session of a call ends with it.
      const isOver = joinedConversationId !== null && !calls.byConversation.has(joinedConversationId);
      // Well beyond the 15 seconds for which replaceAll keeps a joined call that a snapshot
      // doesn't name.
      if (isOver && clock.now() - joinedAt > GONE_AFTER_MS) setJoined(null);
      const session = sessionOf(phone);
      if (!session || sessions.get(session.place) === session.name) continue;
      // This session had the place before and another has taken it since. If a phone is in and its
      // owner's tablet then joins, the tablet takes the place, and the phone leaves here when its
      // turn comes next.
      if (known.has(session.name)) callsOf(phone).setJoined(null);
      else if (host.service.calls.withId(session.call.callId)) {
        world.ask(`POST /calls/${session.call.conversationId}/token`, undefined, phone.token);
        known.add(session.name);
        sessions.set(session.place, session.name);
      }
    }
  };
  const heardIn = (room: string) =>
    world.phones.filter((phone) => {
      const session = sessionOf(phone);
      return session?.call.callId === room && sessions.get(session.place) === session.name;
    });
  /** Those who want to be heard there. */
  const talkingIn = (room: string) =>
    heardIn(room).filter((phone) => callsOf(phone).joinedConversationId === chosen.get(phone.userId)?.chat);
  const rooms = {
    peopleIn: (room: string) => heardIn(room).map(({ userId }) => userId),
    remove(room: string, userId: string) {
      // Judged before anybody leaves, because leaving takes the phone out of the list that is
      // looked at.
      if (talkingIn(room).some((phone) => phone.userId === userId)) {
        faults.add("somebody was cut off who is heard");
      }
      for (const phone of world.phones) if (phone.userId === userId) leaveRoom(phone, room);
    },
    end(room: string) {
      // One person left alone may see the call end; two who hear each other may not.
      if (talkingIn(room).length > 1) faults.add("a call ended in which people talk");
      for (const phone of world.phones) leaveRoom(phone, room);
    },
  };
  const leaveRoom = (phone: Phone, room: string) => {
    if (!phone.app || phone.app.line.sockets.size === 0) return; // the room can't reach it either
    const { setJoined, ...calls } = callsOf(phone);
    if (selectJoined(calls)?.callId === room) setJoined(null);
  };
  const keepTime = () => {
    host.service.calls.rooms = rooms;
    // Before runDue, so that the service judges by the sessions of this second and not of the
    // last.
    comeToRooms();
    host.service.runDue();
    clock.setTimeout(keepTime, 1000);
  };

  /** As the buttons of the app do it. */
  const enter = (phone: Phone, chat: string, ask: () => Promise<void>) => {
    const { app } = phone;
    const store = storeOf.get(app!.db)!;
    store.getState().setJoined(chat);
    chosen.set(phone.userId, { phone, chat });
    // joinedAt tells this entry from a later one into the same chat, and the count of snapshots
    // shows whether a full report has come since.
    const { joinedAt, snapshots } = store.getState();
    /** Perhaps only the answer got lost. */
    const look = (secondsLeft: number) => {
      const now = store.getState();
      const isCurrent = now.joinedConversationId === chat && now.joinedAt === joinedAt;
      if (isCurrent && now.byConversation.get(chat)?.participants.includes(phone.userId)) return;
      // Looks again once a second, up to ten times. A new snapshot ends the wait early: if it
      // doesn't have this person in the call, the service hasn't heard.
      if (isCurrent && secondsLeft > 0 && now.snapshots === snapshots) {
        clock.setTimeout(() => look(secondsLeft - 1), 1000);
        return;
      }
      if (isCurrent) now.setJoined(null);
      // The service may have heard after all, so it is told, unless this phone has meanwhile
      // entered the same chat again.
      if (store.getState().joinedConversationId !== chat) app!.engine.leaveCall(chat).catch(() => {});
    };
    ask().catch(() => look(NEWS_WITHIN_S));
  };
  const hangUp = (phone: Phone) => {
    const { joinedConversationId: chat, setJoined } = callsOf(phone);
    if (!chat) return;
    // Hanging up on an older device must not wipe out the choice made since on another.
    if (chosen.get(phone.userId)?.phone === phone) chosen.delete(phone.userId);
    setJoined(null);
    phone.app?.engine.leaveCall(chat).catch(() => {});
  };
  // A phone in a call hangs up, whatever chat was drawn. Otherwise it starts a call where none is
  // known, and joins or turns down one that is.
  const act = (phone: Phone, chat = chance.pick(world.chatsOf(phone))) => {
    const { app } = phone;
    if (!app) return;
    const { joinedConversationId, byConversation } = callsOf(phone);
    if (joinedConversationId) return hangUp(phone);
    const call = byConversation.get(chat);
    if (!call) return enter(phone, chat, () => app.engine.startCall(chat, "voice"));
    if (chance.chance(0.7)) return enter(phone, chat, () => app.engine.joinCall(chat));
    app.engine.rejectCall(chat).catch(() => {});
  };

  /** How the service sees it, and how the phones do. */
  const differences = () =>
    world.phones.flatMap((phone) => {
      const { byConversation } = callsOf(phone);
      const own = world.phones.filter(({ userId }) => userId === phone.userId);
      const isIn = own.flatMap((device) => callsOf(device).joinedConversationId ?? []);
      const running = host.service.calls.all.filter(({ conversationId }) =>
        world.chatsOf(phone).includes(conversationId),
      );
      const joined = running.find(({ participants }) => participants.has(phone.userId));
      const there = running.map((call) => `${call.id} rings ${[...call.ringing].sort()}`).sort();
      const here = [...byConversation.values()].map(
        ({ callId, ringing }) => `${callId} rings ${[...ringing].sort()}`,
      );
      return [
        ...(`${isIn}` === (joined?.conversationId ?? "")
          ? []
          : [`${phone.name}'s owner is in ${isIn}, for the service in ${joined?.conversationId}`]),
        ...(`${here.sort()}` === `${there}` ? [] : [`${phone.name} knows of ${here}, and not ${there}`]),
      ];
    });

  try {
    for (const phone of world.phones) world.start(phone);
    keepTime();
    await clock.advance(5000);
    for (let step = 0; step < STEPS; step++) {
      // The cube makes short waits common and long ones rare: a draw of 0.5 gives 3.75 seconds,
      // one of 0.9 nearly 22.
      await clock.advance(chance.next() ** 3 * 30_000);
      const phone = chance.pick(world.phones);
      if (chance.chance(0.4)) {
        if (chance.chance(0.8)) world.fate.strike(BAD_DAYS);
        else host.controls.rule({ match: chance.pick(CALL_FRAMES), outcome: "lose" });
      } else {
        act(phone);
        // At once, as people do who want to hear each other.
        if (chance.chance(0.3)) for (const other of world.phones) if (other !== phone) act(other);
      }
    }
    const unrest = await comeToRest(world);
    // Rings and absences that are still running need this time to end by themselves before the two
    // views can agree.
    await clock.advance(SETTLED_MS);
    const found = [...faults, ...unrest, ...differences()];
    if (found.length > 0) return found;

    for (const phone of world.phones) hangUp(phone);
    await clock.advance(SETTLED_MS);
    return [...differences(), ...host.service.calls.all.map(({ id }) => `${id} never ended`)];
  } finally {
    await world.end();
    giveTimeBack();
  }
}

test("however bad the day, nobody rings for ever, talks to nobody or is cut off", {
  timeout: 5 * 60_000,
}, async () => {
  // One world after another; the message names the seed with which a failing one can be played
  // again.
  for (let seed = 1; seed <= WORLDS; seed++) expect(await play(seed), `seed ${seed}`).toEqual([]);
});
