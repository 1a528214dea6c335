import { activateKeepAwakeAsync, deactivateKeepAwake } from "expo-keep-awake";

let count = 0;

/** The screen would go dark when nobody has touched it for a while. Answers how to let it. */
export function keepAwake(): () => void {
  const tag = `tolvex-${++count}`;
  const isHeld = activateKeepAwakeAsync(tag).then(
    () => true,
    () => false, // then it goes dark
  );
  return async () => {
    if (await isHeld) await deactivateKeepAwake(tag);
  };
}
