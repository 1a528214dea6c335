import type { TrimEditorProps } from "./trimRange";

/** Browsers don't cut videos, so nothing leads here. */
export function TrimEditor(_: TrimEditorProps) {
  return null;
}
