import { type RemoteParticipant, type Room, RoomEvent } from "livekit-client";
import { createStore } from "zustand";
import { openedMessages } from "./openedMessages";
import { type CallSignal, readSignal, SIGNAL_TOPIC, writeSignal } from "./signalMessages";

export interface Floater {
  id: number;
  emoji: string;
  from: string;
  /** Where it rises, as a part of the width. */
  x: number;
}

interface SignalState {
  /** Who has raised a hand. */
  hands: ReadonlySet<string>;
  /** Reactions on their way up, the oldest first. */
  floaters: readonly Floater[];
}

export type CallSignals = ReturnType<typeof createCallSignals>;

const MOST_FLOATERS = 12;
const FLOATS_MS = 2800;
const KEY_COMES_MS = 3000;

const known = new WeakMap<Room, CallSignals>();

/**
 * One for each media room, from before it connects: a newcomer hears at once whose hands are up. One's own stays up
 * while one reads a chat.
 */
export function callSignals(room: Room, encryptedOnly: boolean): CallSignals {
  const signals = known.get(room) ?? createCallSignals(room, encryptedOnly);
  known.set(room, signals);
  return signals;
}

/** In a sealed call, what comes unsealed is from nobody in it. */
export function createCallSignals(room: Room, encryptedOnly: boolean) {
  const store = createStore<SignalState>()(() => ({ hands: new Set(), floaters: [] }));
  const raisedListeners = new Set<(userId: string) => void>();
  const { localParticipant } = room; // without a name until the room is connected
  let lastId = 0;
  /** What the others know of this person's hand. */
  let wasToldUp = false;

  const send = (signal: CallSignal) =>
    localParticipant.publishData(writeSignal(signal), { reliable: true, topic: SIGNAL_TOPIC });
  const isMineUp = () => store.getState().hands.has(localParticipant.identity);
  const tellHand = () => {
    const up = isMineUp();
    send({ t: "hand", up }).then(
      () => {
        wasToldUp = up;
      },
      () => {}, // told again when the connection is back
    );
  };

  const tellIfUp = () => {
    if (isMineUp()) tellHand();
  };

  const setHand = (userId: string, isUp: boolean) => {
    const { hands } = store.getState();
    if (hands.has(userId) === isUp) return;
    const next = new Set(hands);
    if (isUp) next.add(userId);
    else next.delete(userId);
    store.setState({ hands: next });
  };

  const float = (emoji: string, from: string) => {
    const floater = { id: ++lastId, emoji, from, x: 0.55 + 0.35 * Math.random() };
    store.setState(({ floaters }) => ({ floaters: [...floaters.slice(1 - MOST_FLOATERS), floater] }));
    setTimeout(() => {
      store.setState(({ floaters }) => ({ floaters: floaters.filter(({ id }) => id !== floater.id) }));
    }, FLOATS_MS);
  };

  const opened = openedMessages(room);
  const receive = (bytes: Uint8Array, sender?: RemoteParticipant, _kind?: unknown, topic?: string) => {
    if (topic !== SIGNAL_TOPIC || !sender || (encryptedOnly && !opened.has(bytes))) return;
    const signal = readSignal(bytes);
    if (signal?.t === "react") float(signal.emoji, sender.identity);
    if (signal?.t !== "hand") return;
    const wasUp = store.getState().hands.has(sender.identity);
    setHand(sender.identity, signal.up);
    // It is said again for each newcomer.
    if (signal.up && !wasUp) for (const tell of raisedListeners) tell(sender.identity);
  };

  room
    .on(RoomEvent.DataReceived, receive)
    // Newcomers don't know. Before they are active, nothing would reach them, and their key may come a moment later.
    .on(RoomEvent.ParticipantActive, () => {
      tellIfUp();
      setTimeout(tellIfUp, KEY_COMES_MS);
    })
    .on(RoomEvent.Reconnected, () => {
      if (isMineUp() || wasToldUp) tellHand();
    })
    .on(RoomEvent.ParticipantDisconnected, ({ identity }) => setHand(identity, false))
    .on(RoomEvent.Disconnected, () => store.setState({ hands: new Set() }));

  return {
    store,

    react(emoji: string) {
      float(emoji, localParticipant.identity);
      send({ t: "react", emoji }).catch(() => {}); // it isn't worth a word
    },

    toggleHand() {
      setHand(localParticipant.identity, !isMineUp());
      tellHand();
    },

    /** Calls at each hand that somebody else raises. Answers how to stop. */
    onRaised(listener: (userId: string) => void): () => void {
      raisedListeners.add(listener);
      return () => raisedListeners.delete(listener);
    },
  };
}
