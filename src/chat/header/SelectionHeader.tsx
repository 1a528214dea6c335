/*
 * Replaces the chat's header while messages are selected: a close button on the left, the count in
 * the middle and the actions on the right. The selection lives in the shared panels store, and the
 * chosen messages are read again when it or the messages table changes. The component draws
 * nothing of its own but passes its options to the navigator's screen. Setting the selection to
 * null is how the mode ends, whether by button, by going back or because no message is left.
 */
import { Stack } from "expo-router";
import { useEffect, useMemo } from "react";
import { StyleSheet, View } from "react-native";
import { useDbQuery } from "../../db/liveQuery";
import { t } from "../../foundation/i18n";
import { isViewOnce } from "../../media-pipeline/viewOnce";
import { FittingText } from "../../platform/FittingText";
import type { IconName } from "../../ui/Icon";
import { IconButton } from "../../ui/IconButton";
import { TypeScale } from "../../ui/Text";
import { useTheme } from "../../ui/theme";
import { useBack } from "../../ui/useBack";
import {
  chosenMessages,
  copySelection,
  deleteSelection,
  forwardSelection,
  starSelection,
} from "../actions/selectionActions";
import { useChatControls, useChatFacts, usePanel } from "../chatControls";

/** What can be done with the selected messages, in place of the chat's title. */
export function SelectionHeader() {
  const theme = useTheme();
  const controls = useChatControls();
  const { usersById } = useChatFacts();
  const selection = usePanel((panels) => panels.selection);
  // The selection is a dependency because chosenMessages gets only the controls, whose identity
  // needn't change with it.
  const chosen = useDbQuery(() => chosenMessages(controls), [selection], ["messages"]);
  const { length } = chosen;
  // View-once messages have no say in whether the star button reads Star or Unstar.
  const marked = chosen.filter(({ kind }) => !isViewOnce(kind));
  // The length check matters because every() is true for an empty list, which would offer Unstar
  // with nothing starred. One unstarred message among three is enough for Star.
  const areAllStarred = marked.length > 0 && marked.every(({ starredAt }) => starredAt !== null);

  const { panels } = controls;
  // Covers chosen messages that vanish as well as the last one being deselected. It runs as an
  // effect because the store must not be written during a render.
  useEffect(() => {
    if (length === 0) panels.setState({ selection: null });
  }, [length, panels]);
  useBack(() => panels.setState({ selection: null }));

  // Kept stable so the navigator gets new options only when something shown has changed. Whatever
  // the callbacks read belongs in the dependency list: without length, the title would keep an old
  // count.
  const options = useMemo(
    () => ({
      headerBackVisible: false,
      headerLeft: () => (
        <Action
          icon="close"
          label={t("Cancel selection")}
          onPress={() => panels.setState({ selection: null })}
        />
      ),
      headerTitle: () => (
        <FittingText
          accessibilityRole="header"
          minimumFontScale={0.75}
          style={[TypeScale.subtitle, { color: theme.text }]}
        >
          {t("{length} selected", { length })}
        </FittingText>
      ),
      headerRight: () => (
        <View style={styles.actions}>
          <Action icon="copy-outline" label={t("Copy")} onPress={() => copySelection(controls, usersById)} />
          <Action
            icon={areAllStarred ? "star" : "star-outline"}
            label={areAllStarred ? t("Unstar") : t("Star")}
            onPress={() => starSelection(controls)}
          />
          <Action icon="arrow-redo-outline" label={t("Forward")} onPress={() => forwardSelection(controls)} />
          <Action icon="trash-outline" label={t("Delete for me")} onPress={() => deleteSelection(controls)} />
        </View>
      ),
    }),
    [theme, controls, panels, usersById, length, areAllStarred],
  );
  return <Stack.Screen options={options} />;
}

function Action({ icon, label, onPress }: { icon: IconName; label: string; onPress: () => void }) {
  const { text } = useTheme();
  return (
    <IconButton
      icon={icon}
      variant="plain"
      color={text}
      iconSize={22}
      accessibilityLabel={label}
      onPress={onPress}
    />
  );
}

const styles = StyleSheet.create({ actions: { flexDirection: "row" } });
