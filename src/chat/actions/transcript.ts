import { formatStamp } from "../../ui/dates";

interface Line {
  sender: string;
  /** In ms. */
  at: number;
  text: string;
}

/** What copying messages puts on the clipboard: one as it is, several as a record of who said what and when. */
export function transcript(lines: readonly Line[]): string {
  if (lines.length === 1) return lines[0].text;
  return [...lines]
    .sort((a, b) => a.at - b.at)
    .map(({ sender, at, text }) => `[${formatStamp(at)}] ${sender}: ${text}`)
    .join("\n");
}
