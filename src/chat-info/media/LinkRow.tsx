import type { SharedLink } from "../../db/sharedContent";
import { openUrl } from "../../links/openUrl";
import { datePiece } from "../../ui/datePieces";
import { ThemedText } from "../../ui/Text";
import { useTheme } from "../../ui/theme";
import { SharedRow } from "./SharedRow";

interface LinkRowProps {
  link: SharedLink;
  /** Their first name. */
  sender: string;
}

export function LinkRow({ link: { url, title, site, at }, sender }: LinkRowProps) {
  const theme = useTheme();
  // Takes the first whole character, even one of two units, where `site[0]` would give half of it.
  // "example.org" gives "E" once in capitals, and an empty site gives "?".
  const [letter = "?"] = site;
  return (
    <SharedRow
      tint={theme.accentSoft}
      sign={
        <ThemedText type="subtitle" style={{ color: theme.accent }}>
          {letter.toUpperCase()}
        </ThemedText>
      }
      accessibilityRole="link"
      onPress={() => openUrl(url)}
    >
      <ThemedText type="bodyStrong" numberOfLines={1}>
        {title ?? site}
      </ThemedText>
      <ThemedText type="small" numberOfLines={1} style={{ color: theme.accent }}>
        {url.replace(/^https?:\/\//, "")}
      </ThemedText>
      <ThemedText type="small" secondary numberOfLines={1}>
        {`${sender} · ${datePiece("date", at)}`}
      </ThemedText>
    </SharedRow>
  );
}
