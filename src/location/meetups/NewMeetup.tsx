/*
 * Lets a person pick a spot, a title and a time, and sends them to a chat as a meetup. Map, fields
 * and time buttons all write into one kept form. Place name, time and content are derived from it
 * on each render, with defaults for whatever is still null. Sending goes through a question that
 * may hold it back, and only a message that got an id clears the form and leads to the chat.
 */
import { lazy, Suspense, useMemo, useRef, useState } from "react";
import { StyleSheet, View } from "react-native";
import { useAuthStore } from "../../auth/authStore";
import { SendGuardSheet } from "../../chat/security/SendGuardSheet";
import { useSendQuestion } from "../../chat/security/useSendQuestion";
import { db } from "../../db/connection";
import { locale, t } from "../../foundation/i18n";
import { meetupWhen } from "../../foundation/rules/meetupRules";
import { goToChat } from "../../links/goToChat";
import { LIMITS } from "../../model/limits";
import { haptics } from "../../platform/haptics";
import { Button } from "../../ui/Button";
import { EdgeScroll } from "../../ui/EdgeScroll";
import { Caption } from "../../ui/FormParts";
import { IconButton } from "../../ui/IconButton";
import { PressableScale } from "../../ui/PressableScale";
import { Screen } from "../../ui/Screen";
import { ThemedText } from "../../ui/Text";
import { TextField } from "../../ui/TextField";
import { Radius, Spacing, useTheme } from "../../ui/theme";
import { useKeptForm } from "../../ui/useKeptForm";
import type { Place } from "../map/mapGeometry";
import { listFriendLocations } from "../shareQueries";
import { inAnHour, MAX_TYPED_PLACE, meetupFrom, STEP_MS, stepEarlier, timePresets } from "./meetupForm";
import { usePlaceName } from "./usePlaceName";

// The map's library is large, and comes with the first map.
const PlacePicker = lazy(() => import("./PlacePicker"));

/** Until the person says otherwise, the map names the place, and it is in an hour. */
const EMPTY_FORM = {
  title: "",
  center: null as Place | null,
  place: null as string | null,
  at: null as number | null,
};

/**
 * Without a conversation id the form can be filled in, but both the button and `post` refuse to
 * send.
 */
export function NewMeetup({ conversationId }: { conversationId: string }) {
  const theme = useTheme();
  // Fixed for as long as the page is open: presets and the default time are counted from here, and
  // would drift away from the chosen time if the clock were read on each render.
  const [openedAt] = useState(Date.now);
  // Read once, so the map's starting point doesn't jump when friends move. Null if no location is
  // listed.
  const [near] = useState(() => {
    const meId = useAuthStore.getState().me?.id ?? "";
    return listFriendLocations(db, meId)[0]?.location ?? null;
  });
  const [form, setForm, forgetForm] = useKeptForm("meetup", conversationId, EMPTY_FORM, {
    // The map finds the person by itself, which is nothing to keep.
    mayKeep: ({ title, place }) => title !== "" || place !== null,
  });
  // Merges into the current form rather than the rendered one, so a pick on the map and a typed
  // letter close together don't undo each other.
  const change = (changes: Partial<typeof form>) => setForm((current) => ({ ...current, ...changes }));
  const { title, center } = form;
  // The spot from a kept form, as it was on opening. Later picks change `center` but not this, so
  // they aren't handed back to the picker as a new starting point.
  const [chosenBefore] = useState(center);
  // The field shows this name, but `form.place` stays null until somebody types, which keeps a
  // name from the map apart from a typed one.
  const place = usePlaceName(center, form.place);
  // A kept form may be from yesterday: a time that isn't after the opening gives way to the
  // default, just like null.
  const at = form.at && form.at > openedAt ? form.at : inAnHour(openedAt);
  const setAt = (next: number) => change({ at: next });
  const when = useMemo(() => meetupWhen(at), [at]);
  // A ref, since a second tap can come before the next render and would still see the old state.
  const hasSent = useRef(false);
  const content = meetupFrom({ center, title, place, at });

  const meId = useAuthStore(({ me }) => me?.id ?? "");
  // What is held goes to the sheet at the end of the page, while `post` waits for `sendAsked`.
  const { heldSend, sendAsked } = useSendQuestion(meId);

  const post = async () => {
    // The page takes a moment to close, and takes taps meanwhile.
    if (!content || !conversationId || hasSent.current) return;
    // Set before the wait, so that taps during the question or the sending do nothing.
    hasSent.current = true;
    const messageId = await sendAsked({ conversationId, kind: "meetup", content });
    // Null means that no message came of it: the button works again and the form stays as it was.
    // With an id the lock remains, as the page is about to close.
    hasSent.current = messageId !== null;
    if (messageId === null) return;
    haptics.play("success");
    forgetForm();
    // The chat may show much older messages.
    goToChat(conversationId, { messageId, closesPage: true });
  };
  // The placeholder has a fixed height of its own, so the fields below have their room before the
  // map's code has arrived.
  return (
    <Screen scroll header>
      <Suspense fallback={<View style={[styles.map, { backgroundColor: theme.surface }]} />}>
        <PlacePicker
          near={chosenBefore ?? near}
          isChosen={chosenBefore !== null}
          onPick={(picked) => change({ center: picked })}
        />
      </Suspense>
      <TextField
        label={t("What's the plan?")}
        icon="sparkles-outline"
        placeholder={t("Tacos at Luna")}
        maxLength={LIMITS.MAX_MEETUP_TITLE_CHARS}
        value={title}
        onChangeText={(typed) => change({ title: typed })}
      />
      <TextField
        label={t("Place")}
        icon="location-outline"
        placeholder={t("Named from the map")}
        maxLength={MAX_TYPED_PLACE}
        value={place}
        onChangeText={(typed) => change({ place: typed })}
      />
      <Caption text={t("WHEN · {value}", { value: when.toLocaleUpperCase(locale()) })} />
      <EdgeScroll contentContainerStyle={styles.presets} keyboardShouldPersistTaps="handled">
        {timePresets(openedAt).map((preset) => {
          // Compared by the exact moment, so no separate choice is stored: stepping away from a
          // preset clears its mark, and arriving at the same moment by steps sets it.
          const isChosen = preset.at === at;
          return (
            <PressableScale
              key={preset.label}
              accessibilityRole="button"
              accessibilityState={{ selected: isChosen }}
              haptic="selection"
              onPress={() => setAt(preset.at)}
              style={[styles.preset, { backgroundColor: isChosen ? theme.accent : theme.surface }]}
            >
              <ThemedText type="bodyStrong" style={[styles.label, isChosen && { color: theme.onAccent }]}>
                {t(preset.label)}
              </ThemedText>
            </PressableScale>
          );
        })}
      </EdgeScroll>
      <View style={styles.stepper}>
        <IconButton
          icon="remove"
          accessibilityLabel={t("15 minutes earlier")}
          onPress={() => setAt(stepEarlier(at))}
        />
        <ThemedText type="heading" accessibilityLiveRegion="polite" style={styles.time}>
          {new Date(at).toLocaleString(locale(), { weekday: "short", hour: "2-digit", minute: "2-digit" })}
        </ThemedText>
        <IconButton
          icon="add"
          accessibilityLabel={t("15 minutes later")}
          onPress={() => setAt(at + STEP_MS)}
        />
      </View>
      <Button
        title={t("Send meetup")}
        icon="send"
        disabled={!content || !conversationId}
        onPress={() => void post()}
      />
      <SendGuardSheet held={heldSend} />
    </Screen>
  );
}

/**
 * Digits of equal width and a least width for the time keep the two step buttons from shifting
 * under the finger.
 */
const styles = StyleSheet.create({
  map: { borderRadius: Radius.lg, height: 320 },
  presets: { gap: Spacing.two },
  preset: { borderRadius: Radius.pill, justifyContent: "center", minHeight: 44, paddingHorizontal: 16 },
  label: { fontSize: 14, lineHeight: 19 },
  stepper: { alignItems: "center", flexDirection: "row", gap: Spacing.three, justifyContent: "center" },
  time: { fontVariant: ["tabular-nums"], minWidth: 150, textAlign: "center" },
});
