import { afterAll, expect, test } from "vitest";
import type { CallState } from "../model/callState";
import type { SyncDependencies } from "../sync/dependencies";
import { comeToRest } from "../sync/testing/worlds/ending";
import type { Phone } from "../sync/testing/worlds/Phone";
import { SeededRandom } from "../sync/testing/worlds/SeededRandom";
import { simulate } from "../sync/testing/worlds/simulated/simulate";
import { World } from "../sync/testing/worlds/World";
import { WorldRunner } from "../sync/testing/worlds/WorldRunner";
import { createCallStore, isTakenOut, selectJoined } from "./callStore";

// Three people who call each other on bad days. Who talks to whom is what the service, the media room and each phone
// make of it together.

const WORLDS = 60;
const STEPS = 20;
const BAD_DAYS = { "socket drops": 4, "answer gets lost": 2, "phone is offline": 2, "app dies": 3 };
const CALL_FRAMES = ["call.start", "call.join", "call.leave", "call.reject"];
/** Longer than any ring, and than the service waits for somebody who is gone. */
const SETTLED_MS = 80_000;

const runner = new WorldRunner();
afterAll(() => runner.close());

type Calls = ReturnType<typeof createCallStore>;

async function play(seed: number): Promise<string[]> {
  const chance = new SeededRandom(seed);
  const { giveTimeBack, ...setting } = simulate(seed, chance);
  /** Each run of an app knows nothing of the one before. */
  const storeOf = new Map<string, Calls>();
  const sabotage = (dependencies: SyncDependencies) => {
    const store = createCallStore();
    storeOf.set(dependencies.meId, store);
    const { apply, replaceAll, setJoined } = store.getState();
    const leaveIfTakenOut = (news: CallState[]) => {
      if (isTakenOut(store.getState(), news, dependencies.meId)) setJoined(null);
    };
    return {
      ...dependencies,
      onCallState(call: CallState) {
        leaveIfTakenOut([call]);
        apply(call);
      },
      onCallsSnapshot(calls: CallState[]) {
        leaveIfTakenOut(calls);
        replaceAll(calls);
      },
    };
  };
  const options = { isSealed: false, hasTablet: false, disappears: false };
  const world = new World({ ...setting, sabotage }, chance, runner.folder, options);
  const { clock, host } = setting;
  const callsOf = ({ userId }: Phone) => storeOf.get(userId)!.getState();

  const rooms = {
    peopleIn: (room: string) =>
      world.phones
        .filter((phone) => phone.app && !phone.app.line.isOffline)
        .filter((phone) => selectJoined(callsOf(phone))?.callId === room)
        .map(({ userId }) => userId),
    remove(room: string, userId: string) {
      for (const phone of world.phones) if (phone.userId === userId) leaveRoom(phone, room);
    },
    end(room: string) {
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
    host.service.runDue();
    clock.setTimeout(keepTime, 1000);
  };

  /** As the buttons of the app do it. */
  const enter = (phone: Phone, chat: string, ask: () => Promise<void>) => {
    const store = storeOf.get(phone.userId)!;
    store.getState().setJoined(chat);
    const { joinedAt } = store.getState();
    ask().catch(() => {
      const now = store.getState();
      if (now.joinedConversationId === chat && now.joinedAt === joinedAt) now.setJoined(null);
    });
  };
  const hangUp = (phone: Phone) => {
    const { joinedConversationId: chat, setJoined } = callsOf(phone);
    if (!chat) return;
    setJoined(null);
    phone.app?.engine.leaveCall(chat).catch(() => {});
  };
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
      const { joinedConversationId, byConversation } = callsOf(phone);
      const running = host.service.calls.all.filter(({ conversationId }) =>
        world.chatsOf(phone).includes(conversationId),
      );
      const joined = running.find(({ participants }) => participants.has(phone.userId));
      const there = running.map((call) => `${call.id} rings ${[...call.ringing].sort()}`).sort();
      const here = [...byConversation.values()].map(
        ({ callId, ringing }) => `${callId} rings ${[...ringing].sort()}`,
      );
      return [
        ...(joinedConversationId === (joined?.conversationId ?? null)
          ? []
          : [`${phone.name} is in ${joinedConversationId}, for the service in ${joined?.conversationId}`]),
        ...(`${here.sort()}` === `${there}` ? [] : [`${phone.name} knows of ${here}, and not ${there}`]),
      ];
    });

  try {
    for (const phone of world.phones) world.start(phone);
    keepTime();
    await clock.advance(5000);
    for (let step = 0; step < STEPS; step++) {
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
    await clock.advance(SETTLED_MS);
    const faults = [...unrest, ...differences()];
    if (faults.length > 0) return faults;

    for (const phone of world.phones) hangUp(phone);
    await clock.advance(SETTLED_MS);
    return [...differences(), ...host.service.calls.all.map(({ id }) => `${id} never ended`)];
  } finally {
    await world.end();
    giveTimeBack();
  }
}

test("however bad the day, nobody rings for ever or stays in a call that is over", {
  timeout: 5 * 60_000,
}, async () => {
  for (let seed = 1; seed <= WORLDS; seed++) expect(await play(seed), `seed ${seed}`).toEqual([]);
});
