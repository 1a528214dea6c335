/*
 * Collects the choices for a wheel in a growing list of text fields, with ready-made ideas to tap.
 * The raw texts live in a kept form, and what counts as a choice is worked out from them at each
 * render by distinctChoices. That derived list decides which ideas are still on offer, whether the
 * button is enabled, and what onSpin receives.
 */
import { ScrollView, StyleSheet, View } from "react-native";
import { msg, t } from "../../../foundation/i18n";
import { LIMITS } from "../../../model/limits";
import { Button } from "../../../ui/Button";
import { PressableScale } from "../../../ui/PressableScale";
import { SheetScroll } from "../../../ui/Sheet";
import { SheetStep } from "../../../ui/SheetStep";
import { ThemedText } from "../../../ui/Text";
import { TextField } from "../../../ui/TextField";
import { Radius, Spacing, useTheme } from "../../../ui/theme";
import { useKeptForm } from "../../../ui/useKeptForm";
import { useChatControls } from "../../chatControls";
import { distinctChoices, withIdea } from "./choices";

/**
 * Translated at render, not here. It is the translated text that goes into a field and is compared
 * with the choices.
 */
const IDEAS = [
  msg("🍕 Pizza"),
  msg("🍣 Sushi"),
  msg("🌮 Tacos"),
  msg("🍔 Burgers"),
  msg("🎬 Movie night"),
  msg("🎳 Bowling"),
  msg("🍜 Ramen"),
];

/** Asks what stands on the wheel. */
export function WheelStep({ onSpin }: { onSpin: (choices: string[]) => void }) {
  const theme = useTheme();
  const { id } = useChatControls();
  // The form is kept under "wheel" and the id from the chat controls. It starts with two blank
  // fields, as many choices as a spin needs at least.
  const [fields, setFields, forgetFields] = useKeptForm("wheel", id, ["", ""]);
  // May be shorter than the fields: "Sushi ", "" and " Sushi" are three fields but one choice, so
  // the button stays disabled. The fields themselves keep the text as typed.
  const choices = distinctChoices(fields);
  // An idea disappears once it stands in a field and returns when that field is changed. With the
  // maximum of fields all filled, tapping one changes nothing, because withIdea then gives back
  // the same texts.
  const ideas = IDEAS.map((idea) => t(idea)).filter((idea) => !choices.includes(idea));
  return (
    <SheetStep style={styles.column}>
      <SheetScroll>
        <ScrollView
          keyboardShouldPersistTaps="handled"
          style={styles.scroll}
          contentContainerStyle={styles.content}
        >
          {fields.map((field, index) => {
            const label = t("Choice {value}", { value: index + 1 });
            return (
              <TextField
                // biome-ignore lint/suspicious/noArrayIndexKey: fields only come, at the end
                key={index}
                icon="ellipse-outline"
                accessibilityLabel={label}
                placeholder={label}
                maxLength={LIMITS.MAX_GAME_OPTION_CHARS}
                value={field}
                onChangeText={(text) => setFields((current) => current.with(index, text))}
              />
            );
          })}
          {fields.length < LIMITS.MAX_GAME_OPTIONS && (
            <Button
              variant="ghost"
              icon="add"
              title={t("Add a choice")}
              onPress={() => setFields([...fields, ""])}
            />
          )}
          <View style={styles.ideas}>
            {ideas.map((idea) => (
              <PressableScale
                key={idea}
                accessibilityRole="button"
                haptic="selection"
                onPress={() => setFields(withIdea(fields, idea))}
                style={[styles.idea, { backgroundColor: theme.surface }]}
              >
                <ThemedText type="small">{idea}</ThemedText>
              </PressableScale>
            ))}
          </View>
        </ScrollView>
      </SheetScroll>
      <View style={styles.foot}>
        <Button
          icon="sync"
          title={t("Spin it")}
          disabled={choices.length < 2}
          onPress={() => {
            // Clears the kept texts, so that the next wheel doesn't begin with these. The choices
            // were worked out during render, so onSpin still gets them in full.
            forgetFields();
            onSpin(choices);
          }}
        />
      </View>
    </SheetStep>
  );
}

/**
 * Column and scroll area may both shrink, and the list stops at 360. The button stands outside the
 * scroll area and so stays in view however many fields there are.
 */
const styles = StyleSheet.create({
  column: { flexShrink: 1 },
  scroll: { flexGrow: 0, flexShrink: 1, maxHeight: 360 },
  content: { gap: Spacing.two, paddingHorizontal: Spacing.four, paddingTop: Spacing.two },
  ideas: { flexDirection: "row", flexWrap: "wrap", gap: Spacing.two },
  idea: {
    borderRadius: Radius.pill,
    justifyContent: "center",
    minHeight: 44,
    paddingHorizontal: Spacing.three,
  },
  // Below, room for the glow of the button.
  foot: { paddingBottom: Spacing.three, paddingHorizontal: Spacing.four, paddingTop: Spacing.three },
});
