import { Icon } from "../ui/Icon";
import { Spinner } from "../ui/Spinner";
import { useTheme } from "../ui/theme";

/** Of a row that leads to a chat: the service may take its time to answer which one. */
export function RowEnd({ isAwaited }: { isAwaited: boolean }) {
  const theme = useTheme();
  return isAwaited ? (
    <Spinner size={18} />
  ) : (
    <Icon name="chevron-forward" size={18} color={theme.textTertiary} />
  );
}
