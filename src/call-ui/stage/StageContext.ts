import { createContext, use } from "react";
import type { CallSignals } from "../../calls/signals/callSignals";
import type { StageView } from "./stageView";

interface Stage {
  meId: string;
  view: StageView;
  signals: CallSignals;
}

const Context = createContext<Stage | null>(null);

/** Gives the tiles what stays the same for the whole call. */
export const StageContext = Context.Provider;

export function useStage(): Stage {
  return use(Context)!;
}
