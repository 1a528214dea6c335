import { Tabs } from "expo-router/js-tabs";
import { t } from "../foundation/i18n";
import { Icon } from "../ui/Icon";
import { Fonts, useTheme } from "../ui/theme";
import { useDesktop } from "../ui/useDesktop";
import { badgeText, useTabBadges } from "./badges";
import { TABS } from "./tabs";

/** Browsers have no tab bar of their own. Wide windows have the rail instead. */
export function TabsLayout() {
  const theme = useTheme();
  const badges = useTabBadges();
  const isDesktop = useDesktop();
  return (
    <Tabs
      tabBar={isDesktop ? () => null : undefined}
      screenOptions={{
        headerShown: false,
        tabBarActiveTintColor: theme.accent,
        tabBarInactiveTintColor: theme.textTertiary,
        tabBarBadgeStyle: {
          backgroundColor: theme.accent,
          boxShadow: `0 0 0 2px ${theme.surface}`, // an edge against the icon, which has the same colour
          color: theme.onAccent,
          fontFamily: Fonts.semibold,
          maxWidth: "200%", // no wider than the icon, it would cut "99+"
        },
        tabBarIconStyle: { height: 24 }, // else the label is cut
        tabBarLabelStyle: { fontFamily: Fonts.medium, lineHeight: 14 },
        tabBarStyle: { backgroundColor: theme.surface, borderTopColor: theme.border },
      }}
    >
      {TABS.map(({ name, label, icon, countOf }) => {
        const count = countOf(badges);
        return (
          <Tabs.Screen
            key={name}
            name={name}
            options={{
              title: t(label),
              tabBarBadge: count > 0 ? badgeText(count) : undefined,
              tabBarIcon: ({ color, size }) => <Icon name={icon} size={size} color={String(color)} />,
            }}
          />
        );
      })}
    </Tabs>
  );
}
