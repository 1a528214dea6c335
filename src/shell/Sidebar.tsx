/*
 * Draws the rail and, next to it, a column with the list of chats under its own header. It returns
 * a fragment, so both become direct children of whatever holds it, which has to lay them out in a
 * row.
 */
import { StyleSheet, Text, View } from "react-native";
import { ChatsList } from "../chats/list/ChatsList";
import { t } from "../foundation/i18n";
import { Fonts, Spacing, useTheme } from "../ui/theme";
import { ChatsHeaderButtons } from "./ChatsHeaderButtons";
import { Rail } from "./Rail";

/** Beside the open screen, on wide windows. */
export default function Sidebar() {
  const theme = useTheme();
  return (
    <>
      <Rail />
      <View style={[styles.chats, { backgroundColor: theme.background, borderColor: theme.border }]}>
        <View style={styles.header}>
          <Text accessibilityRole="header" style={[styles.title, { color: theme.text }]}>
            {t("Chats")}
          </Text>
          <ChatsHeaderButtons />
        </View>
        <ChatsList />
      </View>
    </>
  );
}

/**
 * The column keeps 380 whatever the window's width. The title's flex takes the space left in the
 * header and so pushes the buttons to its end.
 */
const styles = StyleSheet.create({
  chats: { borderRightWidth: StyleSheet.hairlineWidth, width: 380 },
  header: {
    alignItems: "center",
    flexDirection: "row",
    gap: Spacing.three,
    paddingBottom: Spacing.two,
    paddingHorizontal: Spacing.three,
    paddingTop: Spacing.three,
  },
  title: { flex: 1, fontFamily: Fonts.bold, fontSize: 26 },
});
