/*
 * Words the texts around a game: who started it, what to read while it runs and how it ended.
 * Names come in through gameName, which the card wraps as nameOf, and labels through outcomeLabel.
 */
import type { User } from "../../db/peopleQueries";
import { t } from "../../foundation/i18n";
import type { GameContent, GameKind } from "../../model/content";
import { GAME_INFO, outcomeLabel } from "../gameRules";

/** How a game names people. */
export function gameName(userId: string, meId: string, usersById: ReadonlyMap<string, User>): string {
  if (userId === meId) return t("You");
  // Only the first word of a name is used: "Ana Ruiz" becomes "Ana". An empty name falls back as
  // an unknown user does, which ?? would not do.
  return usersById.get(userId)?.displayName.split(" ", 1)[0] || t("Someone");
}

export function gameHeading(game: GameKind, isMine: boolean, sender: string): string {
  return `${GAME_INFO[game].emoji} ${whoDidWhat(game, isMine, sender)}`;
}

function whoDidWhat(game: GameKind, isMine: boolean, sender: string): string {
  switch (game) {
    case "dice":
      return isMine ? t("You rolled the dice") : t("{sender} rolled the dice", { sender });
    case "coin":
      return isMine ? t("You tossed a coin") : t("{sender} tossed a coin", { sender });
    case "wheel":
      return isMine ? t("You spun the wheel") : t("{sender} spun the wheel", { sender });
    case "whopays":
      return t("Who pays?");
  }
}

export function gameResultText(
  content: GameContent,
  outcome: number,
  meId: string,
  nameOf: (userId: string) => string,
): string {
  const label = outcomeLabel(content, outcome, nameOf);
  switch (content.game) {
    case "dice":
      return t("Rolled a {label}", { label });
    case "coin":
      return outcome === 0 ? t("👑 Heads") : t("🪐 Tails");
    case "wheel":
      // An option that begins with its own emoji is left alone: "🍕 Pizza" stays, "Tacos" becomes
      // "🎉 Tacos".
      return /^\p{Extended_Pictographic}/u.test(label) ? label : `🎉 ${label}`;
    case "whopays":
      // Ids are compared, since nameOf turns one's own id into "You", which doesn't go with
      // "pays".
      return content.options?.[outcome] === meId ? t("You pay 💸") : t("{label} pays 💸", { label });
  }
}

export function waitingText(game: GameKind): string {
  if (game === "dice") return t("Rolling…");
  if (game === "coin") return t("Flipping…");
  return t("Spinning…");
}
