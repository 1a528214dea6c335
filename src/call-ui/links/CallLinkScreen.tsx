/*
 * Shows what a call link leads to and lets a person join its call with video or voice, or share
 * the link further. The link comes from the address of the page and is looked up by a hook, whose
 * status decides between a waiting line, an error and the full page. Joining leaves the page first
 * and then starts the call.
 */
import { useLocalSearchParams } from "expo-router";
import { StyleSheet, View } from "react-native";
import Animated, { FadeIn } from "react-native-reanimated";
import { joinLinkCall } from "../../calls/linkCalls";
import { t, tn } from "../../foundation/i18n";
import type { CallKind } from "../../model/enumerations";
import { Button } from "../../ui/Button";
import { EmptyState } from "../../ui/EmptyState";
import { GradientMark } from "../../ui/GradientMark";
import { Screen } from "../../ui/Screen";
import { TapPause } from "../../ui/TapPause";
import { ThemedText } from "../../ui/Text";
import { Spacing } from "../../ui/theme";
import { useLeavePage } from "../../ui/useLeavePage";
import { shareLink } from "./shareLink";
import { useCallLink } from "./useCallLink";

/** Where a call link leads: what it is, and the ways into its call. */
export function CallLinkScreen() {
  // A missing parameter becomes an empty string, so the hook gets a string in either case.
  const { k = "" } = useLocalSearchParams<{ k?: string }>();
  const link = useCallLink(k);
  const leave = useLeavePage();
  // Stands below the hooks, which must run in the same order at each render. It also narrows the
  // type: only a ready link has the fields read further down.
  if (link.status !== "ready") {
    return (
      <Screen scroll header>
        {link.status === "loading" && (
          <View style={styles.middle}>
            <ThemedText secondary>{t("Opening the call link…")}</ThemedText>
          </View>
        )}
        {link.status === "gone" && (
          <EmptyState icon="link-outline" title={t("This call link was deleted or has expired")} />
        )}
        {link.status === "failed" && <EmptyState icon="cloud-offline-outline" title={link.message} />}
      </Screen>
    );
  }

  const { secret, name, view } = link;
  // The join is not awaited, so it goes on after this page is gone. Nothing here may therefore
  // depend on its result.
  const join = (kind: CallKind) => {
    leave();
    void joinLinkCall(secret, kind, name);
  };
  // The count has three wordings: 0 gives "Nobody is in the call yet", 1 the singular, and 3 gives
  // "3 people are in the call". The note below it depends on whether the host must let people in.
  return (
    <Screen scroll header>
      <Animated.View entering={FadeIn.duration(200)} style={styles.middle}>
        <GradientMark icon="link" />
        <View>
          <ThemedText type="title" accessibilityRole="header" style={styles.centered}>
            {name ?? t("Call link")}
          </ThemedText>
          <ThemedText secondary style={styles.centered}>
            {view.inCall === 0
              ? t("Nobody is in the call yet")
              : tn(view.inCall, "1 person is in the call", "{people} people are in the call", {
                  people: view.inCall,
                })}
          </ThemedText>
        </View>
        <ThemedText type="caption" secondary style={[styles.centered, styles.note]}>
          {view.approval
            ? t(
                "The host lets each person in. The call is end-to-end encrypted with a key only the link carries.",
              )
            : t(
                "Anyone on Tolvex with this link can join. The call is end-to-end encrypted with a key only the link carries.",
              )}
        </ThemedText>
      </Animated.View>
      <View style={styles.buttons}>
        <Button size="lg" icon="videocam" title={t("Join with video")} onPress={() => join("video")} />
        <Button variant="secondary" icon="call" title={t("Join with voice")} onPress={() => join("voice")} />
        <Button
          variant="ghost"
          icon="share-outline"
          title={t("Share link")}
          onPress={() => void shareLink(link)}
        />
        <TapPause comesAlone />
      </View>
    </Screen>
  );
}

/**
 * `middle` takes up the free height and centres what it holds, which leaves the buttons below it.
 */
const styles = StyleSheet.create({
  middle: { alignItems: "center", flex: 1, gap: Spacing.three, justifyContent: "center" },
  centered: { textAlign: "center" },
  note: { maxWidth: 340 },
  buttons: { gap: Spacing.two + Spacing.one },
});
