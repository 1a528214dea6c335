import { StyleSheet } from "react-native";
import Animated, { FadeInDown, FadeOutUp } from "react-native-reanimated";
import { t } from "../foundation/i18n";
import { LIMITS } from "../model/limits";
import { ThemedText } from "../ui/Text";
import { TextField } from "../ui/TextField";
import { Spacing } from "../ui/theme";
import { useDesktop } from "../ui/useDesktop";
import { GROUP_KINDS, type GroupKind } from "./groupKinds";

interface GroupNameProps {
  kind: GroupKind;
  name: string;
  onChange: (name: string) => void;
}

export function GroupName({ kind, name, onChange }: GroupNameProps) {
  const { nameIcon, nameLabel, hint } = GROUP_KINDS[kind];
  const isDesktop = useDesktop();
  // Hidden when it begins, and hidden fields take no focus.
  const entering = isDesktop ? undefined : FadeInDown.duration(180);
  return (
    <Animated.View entering={entering} exiting={FadeOutUp.duration(140)} style={styles.block}>
      <TextField
        icon={nameIcon}
        autoFocus={isDesktop}
        accessibilityLabel={t(nameLabel)}
        placeholder={t(nameLabel)}
        maxLength={LIMITS.MAX_GROUP_NAME_CHARS}
        value={name}
        onChangeText={onChange}
      />
      {hint && (
        <ThemedText type="small" secondary>
          {t(hint)}
        </ThemedText>
      )}
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  block: { gap: Spacing.two, paddingBottom: Spacing.two, paddingHorizontal: Spacing.three },
});
