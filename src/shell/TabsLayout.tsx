/*
 * Draws the tabs with the platform's native bar, coloured from the app's theme. The tabs come from
 * TABS, and the counts from one call of useTabBadges, out of which each tab picks its own through
 * countOf. A change in the counts or the theme renders the bar anew.
 */
import MaterialIcons from "@expo/vector-icons/MaterialIcons";
import { NativeTabs } from "expo-router/native-tabs";
import { t } from "../foundation/i18n";
import { Fonts, useScheme, useTheme } from "../ui/theme";
import { badgeText, useTabBadges } from "./badges";
import { TABS } from "./tabs";

const { Trigger } = NativeTabs;

/** The system's own tab bar. */
export function TabsLayout() {
  const theme = useTheme();
  const scheme = useScheme();
  const badges = useTabBadges();
  return (
    <NativeTabs
      backgroundColor={theme.surface}
      badgeBackgroundColor={theme.accent}
      blurEffect={scheme === "dark" ? "systemChromeMaterialDark" : "systemChromeMaterialLight"}
      iconColor={{ default: theme.textTertiary, selected: theme.accent }}
      indicatorColor={theme.accentSoft}
      labelStyle={{
        default: { color: theme.textTertiary, fontFamily: Fonts.medium },
        selected: { color: theme.accent, fontFamily: Fonts.semibold },
      }}
      minimizeBehavior="onScrollDown"
      rippleColor={theme.accentSoft}
    >
      {TABS.map(({ name, label, sf, material, countOf }) => {
        // A tab with nothing to count gets no badge at all: 0 leaves it out, 5 shows "5", and 120
        // shows "99+".
        const count = countOf(badges);
        return (
          <Trigger key={name} name={name}>
            <Trigger.Label>{t(label)}</Trigger.Label>
            <Trigger.Icon sf={sf} src={<Trigger.VectorIcon family={MaterialIcons} name={material} />} />
            {count > 0 && <Trigger.Badge>{badgeText(count)}</Trigger.Badge>}
          </Trigger>
        );
      })}
    </NativeTabs>
  );
}
