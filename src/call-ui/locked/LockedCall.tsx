import { Suspense } from "react";
import { View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { endCall, useCallSession } from "../../calls/session/callSession";
import { t } from "../../foundation/i18n";
import { lazyAhead } from "../../foundation/lazyAhead";
import { Spacing } from "../../ui/theme";
import { Control, ControlBar } from "../frame/ControlBar";

// Large, like everything that works with the media room.
const [OwnMediaControls] = lazyAhead(() => import("./OwnMediaControls"));

/** On what covers the call's page: whoever can be heard or seen can stop that. It shows nothing of who else is there. */
export function LockedCall() {
  const session = useCallSession((store) => store.session);
  const room = useCallSession((store) => store.room);
  const { bottom } = useSafeAreaInsets();
  if (session?.phase !== "live") return null;
  return (
    <View style={{ paddingBottom: bottom + Spacing.three }}>
      <ControlBar>
        {room && (
          <Suspense>
            <OwnMediaControls room={room} />
          </Suspense>
        )}
        <Control icon="call" label={t("End")} danger onPress={() => endCall(session.conversationId)} />
      </ControlBar>
    </View>
  );
}
