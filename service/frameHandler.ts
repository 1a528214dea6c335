import type { ClientFrame } from "../src/model/clientFrames";
import type { ServerFrame } from "../src/model/serverFrames";
import type { Change } from "./Change";
import type { Connection } from "./Connections";

type FrameOf<Type extends ClientFrame["type"]> = Extract<ClientFrame, { type: Type }>;
type OkMembers = Omit<Extract<ServerFrame, { type: "ok" }>, "type" | "ref">;

type FrameHandler = {
  type: ClientFrame["type"];
  handle: (change: Change, connection: Connection, frame: ClientFrame) => OkMembers | undefined;
};

/** What it returns goes into the "ok" of a frame that asked for one. */
export function on<Type extends ClientFrame["type"]>(
  type: Type,
  // biome-ignore lint/suspicious/noConfusingVoidType: most handlers have nothing to add to the "ok"
  handle: (change: Change, connection: Connection, frame: FrameOf<Type>) => OkMembers | void,
): FrameHandler {
  return {
    type,
    handle: (change, connection, frame) => handle(change, connection, frame as FrameOf<Type>) ?? undefined,
  };
}
