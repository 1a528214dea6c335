import { t } from "../foundation/i18n";
import { TextField, type TextFieldProps } from "../ui/TextField";

/** Above a list of friends. */
export function FriendSearch(field: TextFieldProps) {
  return (
    <TextField
      icon="search"
      accessibilityLabel={t("Search friends")}
      placeholder={t("Search friends")}
      autoCapitalize="none"
      autoCorrect={false}
      {...field}
    />
  );
}
