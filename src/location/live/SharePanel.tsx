/*
 * Shows who else shares in a chat and, below that, either the state of one's own share or the
 * durations to choose from. Whether one shares is read from `sharers` and not kept here, so a
 * start or a stop changes the panel when the parent passes a new list. The panel itself remembers
 * only whether the choices are open and which action is running. Both actions go through
 * liveSharing and report back by toast or dialog.
 */
import { useState } from "react";
import { ActivityIndicator, Pressable, StyleSheet, View } from "react-native";
import { useAuthStore } from "../../auth/authStore";
import { errorMessage } from "../../foundation/errorMessage";
import { t } from "../../foundation/i18n";
import { location } from "../../platform/location";
import { tell } from "../../ui/ask";
import { Button } from "../../ui/Button";
import { Glass } from "../../ui/layout";
import { PressableScale } from "../../ui/PressableScale";
import { ThemedText } from "../../ui/Text";
import { Radius, Shadow, Spacing, useTheme } from "../../ui/theme";
import { toast } from "../../ui/toast";
import type { Sharer } from "../shareQueries";
import { SHARE_CHOICES, shareTimeLeft, startSharingIn, stopSharingIn } from "../sharing/liveSharing";
import { AvatarStack } from "./AvatarStack";
import { LiveDot } from "./LiveDot";
import { othersText } from "./sharerNames";

interface SharePanelProps {
  conversationId: string;
  meId: string;
  /**
   * One's own share is in here too, if there is one; the panel tells it apart by `meId`.
   */
  sharers: Sharer[];
  /**
   * The time left is worked out against this, so the text moves on only when the parent passes a
   * newer value.
   */
  now: number;
  onShowPeople: () => void;
}

/** Says who else shares in the chat, and starts, changes and stops one's own share. */
export function SharePanel({ conversationId, meId, sharers, now, onShowPeople }: SharePanelProps) {
  const theme = useTheme();
  // Matters only while one's own share exists: without one the choices show whatever this says.
  const [isPicking, setPicking] = useState(false);
  /** "stop", or the minutes of the choice that was pressed. */
  const [running, setRunning] = useState<string | null>(null);
  // Undefined while one is not sharing, which is what switches the panel to the choices.
  const own = sharers.find(({ user }) => user.id === meId)?.share;
  const deviceId = useAuthStore((auth) => auth.deviceId);
  // True only for a share that names a device other than this one. A share without a device id is
  // treated like one from here and shows its time left.
  const isElsewhere = Boolean(own?.deviceId && own.deviceId !== deviceId);
  const others = sharers.filter(({ user }) => user.id !== meId);

  // Also used to change a running share: "Change time" merely opens the choices, and the one
  // pressed comes here again. `minutes` may be null, for a choice without a number.
  const start = async (minutes: number | null) => {
    // A start or a stop on its way keeps a second start from being sent.
    if (running) return;
    // As text, so that a null choice becomes "null": a filled string that counts as running and
    // can be told from the idle null.
    setRunning(String(minutes));
    try {
      const outcome = await startSharingIn(conversationId, minutes);
      if (outcome === "denied") {
        // The choices stay open here, so the person can press again after changing the setting.
        // `finally` still clears the spinner in spite of the return.
        void tell(
          t("Location needed"),
          t("Allow location access for Tolvex in Settings to share where you are."),
        );
        return;
      }
      // Closed before the outcomes are told apart, so that "stopped" closes the choices as well,
      // though without a toast: `stop` shows its own.
      setPicking(false);
      if (outcome === "stopped") return;
      if (outcome === "sharing") toast(t("Sharing your live location"), "success");
      else toast(whileOpenText(), "info");
    } catch (error) {
      // After a failure the choices are still open, because closing them comes after the call that
      // threw.
      void tell(t("Could not share your location"), errorMessage(error));
    } finally {
      setRunning(null);
    }
  };
  // Unlike `start`, this may begin while another action runs: only a second stop is turned away.
  // With a choice of 15 minutes on its way, `running` goes from "15" to "stop".
  const stop = async () => {
    if (running === "stop") return; // a start that is still on its way is void with this
    setRunning("stop");
    try {
      await stopSharingIn(conversationId, meId);
      toast(t("Stopped sharing your location"), "info");
    } catch (error) {
      // Nothing has to be put back: the panel never hid the share in advance, so it goes on
      // showing what `sharers` holds.
      void tell(t("Could not stop sharing"), errorMessage(error));
    } finally {
      setRunning(null);
    }
  };

  // One's own share shows its state until "Change time" or "Share from here instead" opens the
  // choices. Cancel appears only with an own share, since without one there is no other view to
  // return to. While anything runs, the choices and the button that opens them are disabled, but
  // "Stop sharing" stays within reach.
  return (
    <View style={[styles.shadow, { ...Shadow.soft, shadowColor: theme.shadow }]}>
      <Glass style={[styles.panel, { borderColor: theme.border }]}>
        {others.length > 0 && (
          <Pressable
            accessibilityRole="button"
            accessibilityLabel={t("Show everyone sharing")}
            onPress={onShowPeople}
            style={({ pressed }) => [styles.row, { opacity: pressed ? 0.6 : 1 }]}
          >
            <AvatarStack users={others.map(({ user }) => user)} size={22} />
            <ThemedText type="small" numberOfLines={1} style={styles.grows}>
              {othersText(others)}
            </ThemedText>
          </Pressable>
        )}
        {own && !isPicking ? (
          <>
            <View style={styles.row}>
              <LiveDot />
              <View style={styles.grows}>
                <ThemedText type="bodyStrong">{t("Sharing your live location")}</ThemedText>
                <ThemedText type="small" secondary numberOfLines={1}>
                  {isElsewhere ? t("From another of your devices") : shareTimeLeft(own.expiresAt, now)}
                </ThemedText>
              </View>
            </View>
            <View style={styles.buttons}>
              <Button
                title={isElsewhere ? t("Share from here instead") : t("Change time")}
                icon={isElsewhere ? "navigate-outline" : "time-outline"}
                variant="secondary"
                disabled={running !== null}
                onPress={() => setPicking(true)}
                style={styles.button}
              />
              <Button
                title={t("Stop sharing")}
                icon="stop-circle-outline"
                variant="danger"
                loading={running === "stop"}
                onPress={() => void stop()}
                style={styles.button}
              />
            </View>
          </>
        ) : (
          <>
            <View style={styles.row}>
              <View style={styles.grows}>
                <ThemedText type="bodyStrong">
                  {own && !isElsewhere ? t("Share for a different time") : t("Share your live location")}
                </ThemedText>
                <ThemedText type="small" secondary>
                  {own || others.length > 0
                    ? t("Everyone in this chat sees you move until it ends.")
                    : t("Nobody is sharing here yet. Everyone in this chat sees you move until it ends.")}
                </ThemedText>
              </View>
              {own && (
                <Pressable accessibilityRole="button" hitSlop={12} onPress={() => setPicking(false)}>
                  <ThemedText type="bodyStrong" style={{ color: theme.accent }}>
                    {t("Cancel")}
                  </ThemedText>
                </Pressable>
              )}
            </View>
            <View style={styles.choices}>
              {SHARE_CHOICES.map(({ minutes, label }) => (
                <PressableScale
                  key={String(minutes)}
                  accessibilityRole="button"
                  accessibilityLabel={t("Share for {label}", { label })}
                  accessibilityState={{ disabled: running !== null, busy: running === String(minutes) }}
                  disabled={running !== null}
                  haptic="selection"
                  onPress={() => void start(minutes)}
                  style={[styles.choice, { backgroundColor: theme.accentSoft }]}
                >
                  {running === String(minutes) ? (
                    <ActivityIndicator size="small" color={theme.accent} />
                  ) : (
                    <ThemedText type="bodyStrong" style={{ color: theme.accent }}>
                      {label}
                    </ThemedText>
                  )}
                </PressableScale>
              ))}
            </View>
          </>
        )}
      </Glass>
    </View>
  );
}

/**
 * The words for a start that is neither denied, stopped nor plainly "sharing". Only where the
 * platform can work in the background does it help to mention the "Always" permission.
 */
function whileOpenText(): string {
  return location.worksInBackground
    ? t("Shared while Tolvex is open. Allow location “Always” to keep it going.")
    : t("Shared while this page stays open");
}

/**
 * Each choice asks for 40% of the width, so two fit in a row and a third would need 120% and
 * wraps; growing then fills the row, and a last odd one takes all of it. `minWidth: 0` lets long
 * texts be cut off instead of pushing their neighbours out.
 */
const styles = StyleSheet.create({
  shadow: { borderRadius: Radius.lg },
  panel: {
    borderRadius: Radius.lg,
    borderWidth: StyleSheet.hairlineWidth,
    gap: Spacing.three,
    padding: Spacing.three,
  },
  row: { alignItems: "center", flexDirection: "row", gap: 10 },
  grows: { flex: 1, minWidth: 0 },
  buttons: { flexDirection: "row", flexWrap: "wrap", gap: Spacing.two },
  button: { flexBasis: 130, flexGrow: 1, paddingHorizontal: Spacing.two },
  choices: { flexDirection: "row", flexWrap: "wrap", gap: Spacing.two },
  choice: {
    alignItems: "center",
    borderRadius: Radius.md,
    flexBasis: "40%",
    flexGrow: 1,
    justifyContent: "center",
    minHeight: 46,
  },
});
