import { useState } from "react";
import { Linking } from "react-native";
import { useCallStore } from "../calls/callStore";
import { WEB_ORIGIN } from "../foundation/config";
import { t } from "../foundation/i18n";
import { usePrefsStore } from "../foundation/prefs";
import { Button } from "../ui/Button";
import { NudgeCard } from "../ui/controls/NudgeCard";
import { useTheme } from "../ui/theme";
import { restartIntoUpdate, useAppUpdates } from "./updates";

/** Above the chats: a newer version to install, or one that only waits for a restart. */
export function UpdateNudge() {
  const { accent } = useTheme();
  const { ready, build } = useAppUpdates();
  const skippedBuild = usePrefsStore((prefs) => prefs.skippedBuild);
  const [isPutOff, setPutOff] = useState(false);
  const isInCall = useCallStore(({ joinedConversationId }) => joinedConversationId !== null);

  if (build && build.version !== skippedBuild) {
    return (
      <NudgeCard
        key="build"
        icon="arrow-up-circle"
        tint={accent}
        title={t("Tolvex {version} is out", build)}
        text={t("Download it from {host}. It installs over this one, and your chats stay.", {
          host: new URL(WEB_ORIGIN).host,
        })}
      >
        <Button
          title={t("Later")}
          variant="ghost"
          onPress={() => usePrefsStore.getState().set({ skippedBuild: build.version })}
        />
        <Button title={t("Update")} onPress={() => void Linking.openURL(build.url).catch(() => {})} />
      </NudgeCard>
    );
  }
  if (ready && !isPutOff && !isInCall) {
    return (
      <NudgeCard
        key="restart"
        icon="arrow-up-circle"
        tint={accent}
        title={t("A new version of Tolvex is ready")}
        text={t("Restart Tolvex to start using it. It takes a second.")}
      >
        <Button title={t("Later")} variant="ghost" onPress={() => setPutOff(true)} />
        <Button title={t("Restart")} onPress={restartIntoUpdate} />
      </NudgeCard>
    );
  }
  return null;
}
