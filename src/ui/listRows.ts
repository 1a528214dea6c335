import { Radius, Spacing } from "./theme";

const ROW = { alignItems: "center", flexDirection: "row", gap: 12, outlineOffset: -2 } as const;

/** Chats and people, in lists that are only that. Pressed or focused, a row shows its round corners. */
export const ROUND_ROW = {
  ...ROW,
  borderRadius: Radius.md,
  marginHorizontal: Spacing.two,
  paddingHorizontal: Spacing.two,
} as const;

/** What stands on a card, or fills the page from side to side. */
export const WIDE_ROW = { ...ROW, paddingHorizontal: Spacing.three } as const;
