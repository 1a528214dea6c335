/*
 * Keeps one stage view for as long as a page is mounted, and hides its controls after four seconds
 * in which nothing in the view's store changed.
 */
import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { createStageView, type StageView } from "./stageView";

const CONTROLS_HIDE_MS = 4000;

export function useStageView(): StageView {
  const [view] = useState(createStageView);
  return view;
}

/** Hides them when they are left alone. Answers whether they show. */
export function useControlsVisibility(
  { store, allowHiding, hideControls }: StageView,
  mayHide: boolean,
): boolean {
  const isShown = useStore(store, ({ areControlsShown }) => areControlsShown);
  useEffect(() => {
    allowHiding(mayHide);
    if (!mayHide) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const waitAnew = () => {
      clearTimeout(timer);
      // Hiding changes the store too and comes back here, but then finds the controls hidden, so
      // no timer is left running.
      if (store.getState().areControlsShown) timer = setTimeout(hideControls, CONTROLS_HIDE_MS);
    };
    waitAnew();
    const stop = store.subscribe(waitAnew); // each touch changes something there
    return () => {
      clearTimeout(timer);
      stop();
    };
  }, [store, allowHiding, hideControls, mayHide]);
  return isShown || !mayHide;
}
