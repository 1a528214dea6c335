import type { PageTurnerProps } from "../platform/contracts";

/** Phones have no keys for it. */
export function usePageKeys(_: PageTurnerProps) {}
