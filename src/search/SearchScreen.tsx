import { startTransition, useEffect, useState } from "react";
import { StyleSheet, View } from "react-native";
import { t } from "../foundation/i18n";
import { Screen } from "../ui/Screen";
import { TextField } from "../ui/TextField";
import { Spacing } from "../ui/theme";
import { Finds } from "./Finds";

/** Finds messages by their words, on this phone alone. */
export function SearchScreen() {
  const [typed, setTyped] = useState("");
  const wanted = useAfterPause(typed);
  return (
    <Screen header padded={false}>
      <View style={styles.field}>
        <TextField
          icon="search"
          autoFocus
          autoCorrect={false}
          returnKeyType="search"
          accessibilityLabel={t("Search messages")}
          placeholder={t("Search messages")}
          value={typed}
          onChangeText={setTyped}
        />
      </View>
      <Finds text={wanted} />
    </Screen>
  );
}

const PAUSE_MS = 150;

/** The text once nobody typed for a moment. What it changes is drawn in pieces, so that typing on is never held up. */
function useAfterPause(text: string): string {
  const [settled, settle] = useState(text);
  useEffect(() => {
    const timer = setTimeout(() => startTransition(() => settle(text)), PAUSE_MS);
    return () => clearTimeout(timer);
  }, [text]);
  return settled;
}

const styles = StyleSheet.create({
  field: { paddingBottom: Spacing.two, paddingHorizontal: Spacing.three, paddingTop: Spacing.one },
});
