import { setStringAsync } from "expo-clipboard";
import { useState } from "react";
import { StyleSheet, View } from "react-native";
import Animated, { ZoomIn } from "react-native-reanimated";
import { t } from "../../foundation/i18n";
import { apiUrl } from "../../foundation/serverAddress";
import { inviteLink } from "../../model/account";
import { LIMITS } from "../../model/limits";
import { Button } from "../../ui/Button";
import { ShareButton } from "../../ui/ShareButton";
import { ThemedText } from "../../ui/Text";
import { Radius, Spacing, useTheme } from "../../ui/theme";
import { toast } from "../../ui/toast";
import type { NewInvite } from "./useInvites";

export function NewInviteCard({ code, note }: NewInvite) {
  const theme = useTheme();
  const [isCopied, setCopied] = useState(false);

  const copy = async () => {
    await setStringAsync(code);
    setCopied(true); // seen at once: the toast lies behind the sheet
    toast(t("Code copied"), "success");
  };

  return (
    <Animated.View
      entering={ZoomIn.springify().damping(16)}
      style={[styles.card, { backgroundColor: theme.accentSoft, borderColor: theme.accent }]}
    >
      <ThemedText type="caption" style={[styles.centered, { color: theme.accent }]}>
        {note ? t("INVITE FOR {value}", { value: note.toUpperCase() }) : t("YOUR INVITE CODE")}
      </ThemedText>
      <ThemedText type="title" selectable style={styles.centered}>
        {code}
      </ThemedText>
      <ThemedText type="small" secondary style={styles.centered}>
        {t(
          "Works once, for {APP_INVITE_DAYS} days. The link opens a page with the download and the code filled in.",
          { APP_INVITE_DAYS: LIMITS.APP_INVITE_DAYS },
        )}
      </ThemedText>
      <View style={styles.buttons}>
        <ShareButton title={t("Share link")} message={invitation(code)} style={styles.button} />
        <Button
          title={t("Copy code")}
          icon={isCopied ? "checkmark" : "copy-outline"}
          variant="secondary"
          onPress={copy}
          style={styles.button}
        />
      </View>
    </Animated.View>
  );
}

function invitation(code: string): string {
  const link = inviteLink(apiUrl(), code);
  return t("Join me on Tolvex, our private messenger 🪐\n{link}\n\nInvite code: {code}", { link, code });
}

const styles = StyleSheet.create({
  card: { borderRadius: Radius.lg, borderWidth: 1, gap: Spacing.two, padding: Spacing.three },
  centered: { textAlign: "center" },
  buttons: { flexDirection: "row", flexWrap: "wrap", gap: Spacing.two, marginTop: Spacing.one },
  button: { flexBasis: 130, flexGrow: 1, paddingHorizontal: Spacing.two },
});
