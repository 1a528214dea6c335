/*
 * Lets the welcome message of a chat be written, replaced or removed, in a sheet that shows while
 * the page's `sheet` is named "welcome". The frame and the form inside it both read `useInfoPage`,
 * so nothing is handed from one to the other. Saving and removing share one function, which sends
 * the text, or null for none. Only after a success does it forget the kept draft and close the
 * sheet.
 */
import { ScrollView, StyleSheet } from "react-native";
import { api } from "../foundation/endpoints";
import { excessOf, excessText } from "../foundation/excess";
import { t } from "../foundation/i18n";
import { LIMITS } from "../model/limits";
import { Button } from "../ui/Button";
import { BottomSheet, SheetScroll } from "../ui/Sheet";
import { ThemedText } from "../ui/Text";
import { TextField } from "../ui/TextField";
import { Spacing } from "../ui/theme";
import { useInFront } from "../ui/useInFront";
import { useKeptForm } from "../ui/useKeptForm";
import { useInfoPage } from "./infoPage";

export function WelcomeSheet() {
  const { sheet, show } = useInfoPage();
  return (
    <BottomSheet
      ownScroll
      visible={sheet?.name === "welcome"}
      title={t("Welcome message")}
      onClose={() => show(null)}
    >
      <SheetScroll>
        <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.content}>
          <Welcome />
        </ScrollView>
      </SheetScroll>
    </BottomSheet>
  );
}

/** Exists while the sheet is open: every opening begins with the stored text, or with what was made of it so far. */
function Welcome() {
  const { chat, isBusy, save, show } = useInfoPage();
  // A function, called after the save and not here: by the time the answer comes, the sheet may no
  // longer be in front, and closing it then could close something else.
  const isStillOpen = useInFront();
  const stored = chat.welcome ?? "";
  const [text, setText, forgetText] = useKeptForm("welcome", chat.id, stored, { corrects: true });

  // Gets the text as typed, while Save sends it trimmed. Above zero, the field shows an error and
  // Save is disabled.
  const excess = excessOf(text, LIMITS.MAX_WELCOME_CHARS);

  // The text stays until it is saved: nobody wants to write it twice.
  const change = async (welcome: string | null) => {
    const isSaved = await save(
      () => api.conversations.setWelcome(chat.id, welcome),
      welcome ? t("Welcome message saved") : t("Welcome message removed"),
    );
    // After a failure both steps are left out, so the text is still there for another try. After a
    // success the draft goes even if the sheet is no longer in front, because the server has the
    // text by then.
    if (isSaved) forgetText();
    if (isSaved && isStillOpen()) show(null);
  };
  return (
    <>
      <TextField
        accessibilityLabel={t("Welcome message")}
        placeholder={t("Hi! Here we plan the trip: the dates are pinned at the top.")}
        multiline
        editable={!isBusy} // words written now would go with the sheet, unsaved
        error={excess > 0 ? excessText(excess) : null}
        value={text}
        onChangeText={setText}
        style={styles.text}
      />
      <ThemedText type="small" secondary>
        {t("Everyone who joins from now on sees it once, where they joined. Nobody else sees it there.")}
      </ThemedText>
      <Button
        icon="checkmark"
        title={t("Save")}
        loading={isBusy}
        disabled={text.trim() === stored || excess > 0}
        onPress={() => change(text.trim() || null)}
      />
      {stored !== "" && (
        <Button
          variant="ghost"
          title={t("Remove welcome message")}
          disabled={isBusy}
          onPress={() => change(null)}
        />
      )}
    </>
  );
}

const styles = StyleSheet.create({
  content: {
    gap: Spacing.three,
    paddingBottom: Spacing.three,
    paddingHorizontal: Spacing.four,
    paddingTop: Spacing.one,
  },
  text: { maxHeight: 200, minHeight: 110, textAlignVertical: "top" },
});
