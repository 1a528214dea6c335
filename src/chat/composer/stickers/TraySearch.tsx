/*
 * Draws a padded search field whose text belongs to the caller: typing goes out through onType and
 * shows once it comes back as typed.
 */
import { StyleSheet, View } from "react-native";
import { TextField } from "../../../ui/TextField";
import { Spacing } from "../../../ui/theme";

interface TraySearchProps {
  label: string;
  typed: string;
  onType: (text: string) => void;
}

/**
 * The label is both placeholder and accessible name, since a placeholder goes away with the first
 * letter.
 */
export function TraySearch({ label, typed, onType }: TraySearchProps) {
  return (
    <View style={styles.search}>
      <TextField
        icon="search"
        accessibilityLabel={label}
        placeholder={label}
        autoCapitalize="none"
        autoCorrect={false}
        returnKeyType="search"
        value={typed}
        onChangeText={onType}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  search: { paddingBottom: Spacing.two, paddingHorizontal: Spacing.three, paddingTop: Spacing.one },
});
