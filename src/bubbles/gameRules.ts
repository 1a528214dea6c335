import { t } from "../foundation/i18n";
import type { GameContent, GameKind } from "../model/content";
import { gameOutcomes, gameResult } from "../model/contentRules";

/** So long after it was sent a result is still played out instead of just shown. */
export const FRESH_MS = 8000;

/** In the order of the games sheet; worded at each read. */
export const GAME_INFO: Record<
  GameKind,
  { readonly emoji: string; readonly title: string; readonly blurb: string }
> = {
  dice: {
    emoji: "🎲",
    get title() {
      return t("Dice");
    },
    get blurb() {
      return t("Roll a die");
    },
  },
  coin: {
    emoji: "🪙",
    get title() {
      return t("Coin");
    },
    get blurb() {
      return t("Heads or tails");
    },
  },
  whopays: {
    emoji: "💸",
    get title() {
      return t("Who pays?");
    },
    get blurb() {
      return t("The wheel picks who");
    },
  },
  wheel: {
    emoji: "🎡",
    get title() {
      return t("Spin the wheel");
    },
    get blurb() {
      return t("Let the wheel pick");
    },
  },
};

/**
 * Every phone works out the same outcome, from what nobody can choose: the time at which the service took the
 * message. Null until then.
 */
export function outcomeOf(messageId: string, serverTs: number | null, game: GameContent): number | null {
  return serverTs === null ? null : gameResult(messageId, serverTs, gameOutcomes(game));
}

export function outcomeLabel(
  { game, options = [] }: GameContent,
  outcome: number,
  nameOf: (userId: string) => string,
): string {
  const option = options[outcome] ?? "";
  switch (game) {
    case "dice":
      return String(outcome + 1);
    case "coin":
      return outcome === 0 ? t("Heads") : t("Tails");
    case "wheel":
      return option;
    case "whopays":
      return nameOf(option);
  }
}

/** A message still on its way counts as fresh. */
export function isFresh(serverTs: number | null, now: number): boolean {
  return serverTs === null || now - serverTs < FRESH_MS;
}
