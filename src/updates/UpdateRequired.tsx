import { useState } from "react";
import { Linking, StyleSheet } from "react-native";
import Animated, { FadeIn } from "react-native-reanimated";
import { t } from "../foundation/i18n";
import { appUpdates } from "../platform/appUpdates";
import { useUpdateStore } from "../sync/connectionStore";
import { Button } from "../ui/Button";
import { GateLayout } from "../ui/GateLayout";
import { useTheme } from "../ui/theme";
import { useWall } from "../ui/Wall";
import { buildUrl, restartIntoUpdate } from "./updates";

const LEVEL = 95;

/** The service no longer talks to this version: nothing else can be done. */
export function UpdateRequired() {
  const required = useUpdateStore((store) => store.required);
  return required ? <Wall required={required} /> : null;
}

function Wall({ required }: { required: string }) {
  const theme = useTheme();
  useWall(LEVEL);
  const [url] = useState(buildUrl);
  const getNewVersion = () => {
    if (appUpdates.installsBuilds) Linking.openURL(url).catch(() => {});
    else restartIntoUpdate();
  };

  return (
    <Animated.View
      entering={FadeIn.duration(180)}
      role="dialog"
      aria-modal
      aria-label={t("Time to update")}
      style={[styles.wall, { backgroundColor: theme.background }]}
    >
      <GateLayout
        icon="arrow-up-circle"
        title={t("Time to update")}
        subtitle={t("{required} Your chats are waiting on the other side.", { required: t(required) })}
        footer={
          <Button
            title={t("Get the new version")}
            icon="download-outline"
            size="lg"
            onPress={getNewVersion}
          />
        }
      />
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  wall: { ...StyleSheet.absoluteFill, elevation: LEVEL, zIndex: LEVEL },
});
