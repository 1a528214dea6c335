import { createStore } from "zustand";
import { t } from "../../foundation/i18n";
import { screenReader } from "../../platform/screenReader";
import { triggerHaptic } from "../../ui/haptics";
import type { CallLayout } from "./layoutRules";
import type { StageChoices } from "./scene";

interface StageState extends StageChoices {
  /** The tile that was tapped last shows how to pin it. */
  focusedId: string | null;
  areControlsShown: boolean;
  /** Somebody else can be seen, and nothing needs the controls now. */
  mayControlsHide: boolean;
  /** Goes up with each touch, from which the time counts anew. */
  touches: number;
}

export type StageView = ReturnType<typeof createStageView>;

/**
 * What one person sees of a call, for as long as its page is open. The actions stay the same, so that a tile is drawn
 * again only for its own sake.
 */
export function createStageView() {
  const store = createStore<StageState>()(() => ({
    ...{ layout: null, pinnedId: null, isSwapped: false, focusedId: null },
    ...{ areControlsShown: true, mayControlsHide: false, touches: 0 },
  }));
  const { getState, setState } = store;

  const wake = () => setState(({ touches }) => ({ areControlsShown: true, touches: touches + 1 }));
  const hideControls = () => setState({ areControlsShown: false, focusedId: null });
  const toggleControls = () => {
    const { areControlsShown, mayControlsHide } = getState();
    if (areControlsShown && mayControlsHide) hideControls();
    else wake();
  };

  return {
    store,
    wake,
    hideControls,
    toggleControls,

    allowHiding(mayControlsHide: boolean) {
      setState(mayControlsHide ? { mayControlsHide } : { mayControlsHide, areControlsShown: true });
    },

    pressTile(userId: string) {
      if (getState().focusedId !== userId) {
        setState({ focusedId: userId });
        return wake();
      }
      setState({ focusedId: null });
      toggleControls();
    },

    holdTile(userId: string, name: string) {
      triggerHaptic("medium");
      this.togglePin(userId, name);
    },

    togglePin(userId: string, name: string) {
      wake();
      const isPinned = getState().pinnedId === userId;
      setState({
        focusedId: null,
        ...(isPinned ? { pinnedId: null } : { pinnedId: userId, layout: "speaker" }),
      });
      screenReader.announce(t(isPinned ? "Unpinned {value}" : "Pinned {value}", { value: name }));
    },

    chooseLayout(layout: CallLayout) {
      setState(layout === "grid" ? { layout, pinnedId: null } : { layout });
    },

    swap: () => setState(({ isSwapped }) => ({ isSwapped: !isSwapped })),

    /** Forgets choices that have lost their sense. */
    keepTo(userIds: readonly string[], canSwap: boolean) {
      const { pinnedId, isSwapped } = getState();
      if (pinnedId && !userIds.includes(pinnedId)) setState({ pinnedId: null });
      if (isSwapped && !canSwap) setState({ isSwapped: false });
    },
  };
}
