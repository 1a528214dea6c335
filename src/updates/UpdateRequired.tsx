import { type ReactNode, useState } from "react";
import { Linking } from "react-native";
import { FadeIn } from "react-native-reanimated";
import { t } from "../foundation/i18n";
import { appUpdates } from "../platform/appUpdates";
import { useUpdateStore } from "../sync/connectionStore";
import { Button } from "../ui/Button";
import { GateLayout } from "../ui/GateLayout";
import { Layer } from "../ui/layers";
import { buildUrl, restartIntoUpdate } from "./updates";

interface UpdateRequiredProps {
  /** What stays in reach. */
  children?: ReactNode;
}

/** The service no longer talks to this version: nothing else can be done. */
export function UpdateRequired({ children }: UpdateRequiredProps) {
  const required = useUpdateStore((store) => store.required);
  return required ? <UpdatePage required={required}>{children}</UpdatePage> : null;
}

function UpdatePage({ required, children }: UpdateRequiredProps & { required: string }) {
  const [url] = useState(buildUrl);
  const getNewVersion = () => {
    if (appUpdates.installsBuilds) Linking.openURL(url).catch(() => {});
    else restartIntoUpdate();
  };

  return (
    <Layer name="update" label={t("Time to update")} entering={FadeIn.duration(180)}>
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
      {children}
    </Layer>
  );
}
