/** Everybody the same size; or one person, or one screen, large with the others beside it. */
export type CallLayout = "grid" | "speaker";

interface StageCandidate {
  id: string;
  /** Their camera is on. */
  video: boolean;
}

/** What a call opens in. `connected` counts everybody, this person included. */
export function defaultLayout(isVideo: boolean, connected: number): CallLayout {
  return isVideo && connected >= 3 ? "speaker" : "grid";
}

export function gridColumns(count: number, landscape: boolean): number {
  if (!landscape) return count <= 2 ? 1 : count <= 6 ? 2 : 3;
  const rows = count <= 3 ? 1 : count <= 8 ? 2 : 3;
  return Math.max(1, Math.ceil(count / rows));
}

export function rowsOf<Item>(items: readonly Item[], perRow: number): Item[][] {
  const rows: Item[][] = [];
  for (let start = 0; start < items.length; start += perRow) rows.push(items.slice(start, start + perRow));
  return rows;
}

interface StageChoice {
  pinned: string | null;
  speaker: string | null;
  people: readonly StageCandidate[];
}

/** Who is shown large. */
export function stageUser({ pinned, speaker, people }: StageChoice): string | null {
  const isHere = (wanted: string | null) => people.some(({ id }) => id === wanted);
  if (isHere(pinned)) return pinned;
  if (isHere(speaker)) return speaker;
  return (people.find(({ video }) => video) ?? people[0])?.id ?? null;
}

interface ControlsUse {
  /** Somebody else can be seen, or a screen. */
  video: boolean;
  /** Something is open, or asks for an answer. */
  panelOpen: boolean;
  /** Not everybody is there yet, or the connection is lost. */
  settling: boolean;
  /** Also for those who use a keyboard. */
  screenReader: boolean;
}

/** Whether the controls of a call may leave the picture alone. */
export function controlsMayHide({ video, panelOpen, settling, screenReader }: ControlsUse): boolean {
  return video && !panelOpen && !settling && !screenReader;
}

/** Of the people who speak, the loudest first. */
export function loudestOther(speakerIds: readonly string[], meId: string): string | null {
  return speakerIds.find((id) => id !== meId) ?? null;
}
