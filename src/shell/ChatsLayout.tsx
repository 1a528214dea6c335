import { Stack } from "expo-router";
import { t } from "../foundation/i18n";
import { Fonts, useScheme, useTheme } from "../ui/theme";
import { useDesktop } from "../ui/useDesktop";
import { ChatsHeaderButtons } from "./ChatsHeaderButtons";
import { HEADER_LOOK } from "./routes";
import { ShownWhileFocused } from "./ShownWhileFocused";

/** The chats tab is a stack of one page: only a stack gives it a large title that shrinks while scrolling. */
export function ChatsLayout() {
  const theme = useTheme();
  const scheme = useScheme();
  const isDesktop = useDesktop();
  return (
    <Stack screenLayout={ShownWhileFocused} screenOptions={HEADER_LOOK}>
      <Stack.Screen
        name="index"
        options={{
          title: t("Chats"),
          headerShown: !isDesktop,
          headerBackVisible: false,
          headerBlurEffect: scheme === "dark" ? "systemChromeMaterialDark" : "systemChromeMaterialLight",
          headerLargeStyle: { backgroundColor: theme.background },
          headerLargeTitleEnabled: true,
          headerLargeTitleStyle: { fontFamily: Fonts.bold, fontSize: 32 },
          headerRight: ChatsHeaderButtons,
          headerTransparent: false,
        }}
      />
    </Stack>
  );
}
