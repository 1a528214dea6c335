import type { ReactNode } from "react";
import { ScrollView, StyleSheet } from "react-native";
import { t } from "../foundation/i18n";
import { Button } from "../ui/Button";
import { Icon, type IconName } from "../ui/Icon";
import { Spinner } from "../ui/Spinner";
import { ThemedText } from "../ui/Text";
import { Spacing } from "../ui/theme";
import { WHITE } from "./ViewerHeader";

interface NoticeProps {
  icon: IconName;
  text: string;
  onRetry?: () => void;
}

/** In place of a photo or video that can't be shown. */
export function Notice({ icon, text, onRetry }: NoticeProps) {
  return (
    <Words text={text} mark={<Icon name={icon} size={40} color={WHITE} />}>
      {onRetry && <Button title={t("Try again")} variant="ghost" labelColor={WHITE} onPress={onRetry} />}
    </Words>
  );
}

/** While one is still to come. */
export function Waiting({ text }: { text: string }) {
  // The words say it already.
  return <Words text={text} mark={<Spinner aria-hidden color={WHITE} />} />;
}

function Words({ mark, text, children }: { mark: ReactNode; text: string; children?: ReactNode }) {
  return (
    // Large letters need more room than a phone has that lies on its side.
    <ScrollView contentContainerStyle={styles.center}>
      {mark}
      <ThemedText accessibilityLiveRegion="polite" style={styles.text}>
        {text}
      </ThemedText>
      {children}
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  center: {
    alignItems: "center",
    flexGrow: 1,
    gap: Spacing.three,
    justifyContent: "center",
    padding: Spacing.five,
  },
  text: { color: WHITE, maxWidth: 320, textAlign: "center" },
});
