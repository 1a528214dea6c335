import { router } from "expo-router";
import { StyleSheet, View } from "react-native";
import { t } from "../foundation/i18n";
import { Icon, type IconName } from "../ui/Icon";
import { ROUND_ROW } from "../ui/listRows";
import { PressableScale } from "../ui/PressableScale";
import { ThemedText } from "../ui/Text";
import { Spacing, useTheme } from "../ui/theme";
import { GROUP_KINDS, type GroupKind } from "./groupKinds";
import { RowEnd } from "./RowEnd";

interface NewChatMenuProps {
  isBusy: boolean;
  areNotesAwaited: boolean;
  /** The chat with oneself. */
  onNotes: () => void;
}

export function NewChatMenu({ isBusy, areNotesAwaited, onNotes }: NewChatMenuProps) {
  return (
    <View style={styles.menu}>
      {(Object.keys(GROUP_KINDS) as GroupKind[]).map((kind) => (
        <Row
          key={kind}
          icon={GROUP_KINDS[kind].icon}
          title={t(GROUP_KINDS[kind].title)}
          text={t(GROUP_KINDS[kind].subtitle)}
          onPress={() => choose(kind)}
        />
      ))}
      <Row
        icon="bookmark"
        title={t("Note to self")}
        text={t("Notes, links and files just for you")}
        isAwaited={areNotesAwaited}
        disabled={isBusy}
        onPress={onNotes}
      />
      <Row
        icon="megaphone"
        title={t("Broadcast lists")}
        text={t("One message to many people, each in their own chat")}
        onPress={() => router.navigate("/broadcast")}
      />
    </View>
  );
}

/** A page of its own, so that going back leads here again; but one for two taps. */
function choose(kind: GroupKind) {
  router.push(
    { pathname: "/chat/new", params: { kind } },
    { dangerouslySingular: (_, params) => String(params.kind) },
  );
}

interface RowProps {
  icon: IconName;
  title: string;
  text: string;
  isAwaited?: boolean;
  disabled?: boolean;
  onPress: () => void;
}

function Row({ icon, title, text, isAwaited = false, disabled, onPress }: RowProps) {
  const theme = useTheme();
  return (
    <PressableScale
      accessibilityRole="button"
      disabled={disabled}
      onPress={onPress}
      scaleTo={0.985}
      style={styles.row}
    >
      <View style={[styles.tile, { backgroundColor: theme.accentSoft }]}>
        <Icon name={icon} size={22} color={theme.accent} />
      </View>
      <View style={styles.words}>
        <ThemedText type="bodyStrong">{title}</ThemedText>
        <ThemedText type="small" secondary>
          {text}
        </ThemedText>
      </View>
      <RowEnd isAwaited={isAwaited} />
    </PressableScale>
  );
}

const styles = StyleSheet.create({
  menu: { paddingBottom: Spacing.two },
  row: { ...ROUND_ROW, paddingVertical: 9 },
  tile: { alignItems: "center", borderRadius: 22, height: 44, justifyContent: "center", width: 44 },
  words: { flex: 1 },
});
