import { activateKeepAwakeAsync, deactivateKeepAwake } from "expo-keep-awake";

let count = 0;
/** Held for a window that was gone before they could be let go. Until they are, the next one isn't kept awake. */
const leftBehind = new Set<string>();

/** The screen would go dark when nobody has touched it for a while. Answers how to let it. */
export function keepAwake(): () => void {
  const tag = `tolvex-${++count}`;
  leftBehind.forEach(letGo);
  const isHeld = activateKeepAwakeAsync(tag).then(
    () => true,
    () => false, // then it goes dark
  );
  return async () => {
    if (await isHeld) await letGo(tag);
  };
}

async function letGo(tag: string) {
  try {
    await deactivateKeepAwake(tag);
    leftBehind.delete(tag);
  } catch {
    leftBehind.add(tag);
  }
}
