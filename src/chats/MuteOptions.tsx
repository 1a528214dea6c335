/*
 * Lets the person choose what a chat notifies about and, for less than everything, for how long.
 * The chosen segment is only local state until a duration is tapped, which reports level and hours
 * together through `onPick`. Going back to "all" needs no duration and is reported at once.
 */
import { useState } from "react";
import { StyleSheet } from "react-native";
import { t } from "../foundation/i18n";
import type { NotifyLevel } from "../model/enumerations";
import { Segmented } from "../ui/controls/Segmented";
import { Icon } from "../ui/Icon";
import { SheetRow } from "../ui/Sheet";
import { SheetStep } from "../ui/SheetStep";
import { ThemedText } from "../ui/Text";
import { Spacing, useTheme } from "../ui/theme";
import { LEVEL_ICONS, LEVELS, MUTE_DURATIONS } from "./notificationLevels";

interface MuteOptionsProps {
  /** The level in force. */
  current: NotifyLevel;
  /** `hours` is null for "all". */
  onPick: (level: NotifyLevel, hours: number | null) => void;
}

/** What of a chat notifies, and for how long less than everything does. */
export function MuteOptions({ current, onPick }: MuteOptionsProps) {
  const theme = useTheme();
  // Starts on "mentions" when everything notifies now, so that the durations are in view from the
  // start.
  const [level, setLevel] = useState<NotifyLevel>(current === "all" ? "mentions" : current);
  // With "none" in force, tapping "all" calls `onPick("all", null)` and leaves the segment to the
  // caller. With "all" in force there is nothing to report: the segment moves and the durations
  // disappear.
  const choose = (next: NotifyLevel) => {
    if (next === "all" && current !== "all") onPick("all", null);
    else setLevel(next);
  };
  // The hint follows the segment, not the level in force, so it explains a choice before it is
  // made.
  const hint = LEVELS.find(({ id }) => id === level)?.hint;
  return (
    <SheetStep>
      <Segmented
        options={LEVELS.map(({ id, label }) => ({ id, label: t(label) }))}
        value={level}
        onChange={choose}
      />
      <ThemedText type="small" secondary style={styles.hint}>
        {hint && t(hint)}
      </ThemedText>
      {level !== "all" && (
        <>
          <ThemedText type="caption" tertiary accessibilityRole="header" style={styles.caption}>
            {t("MUTE FOR")}
          </ThemedText>
          {MUTE_DURATIONS.map(({ hours, label }) => (
            <SheetRow
              key={hours}
              icon={<Icon name={LEVEL_ICONS[level]} size={20} color={theme.accent} />}
              label={t(label)}
              onPress={() => onPick(level, hours)}
            />
          ))}
        </>
      )}
    </SheetStep>
  );
}

const styles = StyleSheet.create({
  hint: { paddingHorizontal: Spacing.four },
  caption: { paddingBottom: Spacing.one, paddingHorizontal: Spacing.four, paddingTop: Spacing.three },
});
