/*
 * Shows in a pill whether the call is end-to-end encrypted, and opens a sheet that explains it.
 * The security state is boiled down to two values: the emoji, there only in a secured call, and a
 * text, without which nothing is drawn. Colour, lock, spoken label, sheet title and sheet contents
 * all follow from the emoji, so they can't disagree with each other.
 */
import { useState } from "react";
import { StyleSheet, Text, View } from "react-native";
import Animated, { FadeIn, FadeOut } from "react-native-reanimated";
import type { CallEmoji } from "../../calls/keys/callEmoji";
import type { CallSecurity } from "../../calls/session/useCallSecurity";
import type { User } from "../../db/peopleQueries";
import { t } from "../../foundation/i18n";
import { firstName } from "../../plans/usePlanPeople";
import { Icon } from "../../ui/Icon";
import { PressableScale } from "../../ui/PressableScale";
import { BottomSheet } from "../../ui/Sheet";
import { ThemedText } from "../../ui/Text";
import { Fonts, Radius, Spacing } from "../../ui/theme";
import { useCallTheme } from "../callScheme";
import { exposedNotice, plainCallNotice } from "./callNotices";

interface CallEncryptionBadgeProps {
  /**
   * waitingFor matters only in a plain call, exposedBy only in an e2ee call that isn't secure.
   */
  security: Pick<CallSecurity, "mode" | "waitingFor" | "secure" | "emoji" | "exposedBy">;
  meId: string;
  usersById: ReadonlyMap<string, User>;
}

/** Says whether the call is encrypted, and how to be sure that nobody sits in between. */
export function CallEncryptionBadge({ security, meId, usersById }: CallEncryptionBadgeProps) {
  const theme = useCallTheme();
  const [isOpen, setOpen] = useState(false);
  // Both conditions are needed: emoji that are still there in a plain or insecure call must not
  // bring the closed lock. Null gives the warning look.
  const emoji = security.mode === "e2ee" && security.secure ? security.emoji : null;
  const text = textFor(security, meId, (id) => firstName(usersById.get(id)));
  // Stands after the hooks, which must run in the same order on each render. It takes the sheet
  // away too, even an open one.
  if (!text) return null;

  const color = emoji ? theme.success : theme.warning;
  // The button is read out as one element, so the names of the emoji have to be in its label.
  const spoken = emoji ? t("{text}. Security emoji: {value}", { text, value: emojiNames(emoji) }) : text;
  // The key changes when emoji come or go: React then mounts a new view and the fades play. A mere
  // change of text keeps the view and doesn't fade.
  return (
    <>
      <Animated.View
        key={emoji ? "sealed" : "open"}
        entering={FadeIn.duration(180)}
        exiting={FadeOut.duration(120)}
        style={styles.place}
      >
        <PressableScale
          accessibilityRole="button"
          accessibilityLabel={spoken}
          accessibilityHint={t("Explains the encryption of this call")}
          haptic="selection"
          hitSlop={8}
          onPress={() => setOpen(true)}
          style={[styles.pill, { borderColor: `${color}55` }]}
        >
          <Icon name={emoji ? "lock-closed" : "lock-open"} size={13} color={color} />
          <Text numberOfLines={2} style={[styles.text, { color }]}>
            {text}
          </Text>
          {emoji?.map((one, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the same one can come twice, and stays behind if it is the key
            <Text key={place} allowFontScaling={false} style={styles.emoji}>
              {one.emoji}
            </Text>
          ))}
        </PressableScale>
      </Animated.View>
      <BottomSheet
        visible={isOpen}
        onClose={() => setOpen(false)}
        title={emoji ? t("End-to-end encrypted") : t("Not end-to-end encrypted")}
      >
        <EncryptionDetails text={text} emoji={emoji} />
      </BottomSheet>
    </>
  );
}

function EncryptionDetails({ text, emoji }: { text: string; emoji: CallEmoji[] | null }) {
  // Without emoji, both the row of pictures and the advice on security codes are left out, and the
  // text from the pill leads the explanation instead.
  return (
    <View style={styles.details}>
      {emoji && (
        <View accessible role="img" aria-label={emojiNames(emoji)} style={styles.row}>
          {emoji.map((one, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: as above
            <View key={place} style={styles.one}>
              <Text allowFontScaling={false} style={styles.large}>
                {one.emoji}
              </Text>
              <ThemedText type="caption" secondary>
                {one.name}
              </ThemedText>
            </View>
          ))}
        </View>
      )}
      <ThemedText secondary>
        {emoji
          ? t(
              "Audio, video and reactions in this call are encrypted on the phones in it. These four emoji stand for the key: everyone in the call sees the same ones, and they change when someone leaves.",
            )
          : t(
              "{text}. Calls are end-to-end encrypted when everyone in the chat uses an up-to-date Tolvex with encryption set up. Until then, this call goes through the server without it.",
              { text },
            )}
      </ThemedText>
      {emoji && (
        <ThemedText secondary>
          {t(
            "Everyone you talk to has a security code with you. Open their profile and tap Security code, then scan the QR code on their phone in person, or compare the numbers on a call. If it matches, no one is in between.",
          )}
        </ThemedText>
      )}
    </View>
  );
}

/** Null while there is nothing to say yet. */
function textFor(
  { mode, secure, emoji, exposedBy, waitingFor }: CallEncryptionBadgeProps["security"],
  meId: string,
  firstNameOf: (userId: string) => string,
): string | null {
  if (mode === "plain") return plainCallNotice(waitingFor, meId, firstNameOf);
  // A mode that is neither plain nor e2ee claims nothing, and the badge stays away.
  if (mode !== "e2ee") return null;
  // Secure but still without emoji gives null, so the badge waits until it can show both together.
  if (secure) return emoji && t("End-to-end encrypted");
  // Not being secure is no warning by itself: somebody must be named as sending unencrypted, or
  // the badge stays hidden.
  return exposedBy ? exposedNotice(firstNameOf(exposedBy)) : null;
}

/**
 * Keeps the order on screen: names Cat and Sun become "Cat, Sun".
 */
function emojiNames(emoji: readonly CallEmoji[]): string {
  return emoji.map(({ name }) => name).join(", ");
}

/**
 * In the pill only the text may shrink, so a long notice wraps to its two lines.
 */
const styles = StyleSheet.create({
  place: { alignItems: "center", marginTop: Spacing.one, maxWidth: 340 },
  pill: {
    alignItems: "center",
    backgroundColor: "rgba(14,20,38,0.6)",
    borderRadius: Radius.pill,
    borderWidth: 1,
    flexDirection: "row",
    gap: 5,
    paddingHorizontal: 10,
    paddingVertical: 5,
  },
  text: { flexShrink: 1, fontFamily: Fonts.medium, fontSize: 13, lineHeight: 17 },
  emoji: { fontFamily: Fonts.emoji, fontSize: 15, lineHeight: 19 },
  details: { gap: Spacing.three, paddingHorizontal: Spacing.four, paddingVertical: Spacing.two },
  row: { flexDirection: "row", justifyContent: "space-evenly", paddingVertical: Spacing.two },
  one: { alignItems: "center", gap: Spacing.one },
  large: { fontFamily: Fonts.emoji, fontSize: 44, lineHeight: 54 },
});
