import type { PageTurnerProps } from "../../platform/contracts";

/** Fingers turn the pages by themselves. */
export function PageTurner(_: PageTurnerProps) {
  return null;
}
