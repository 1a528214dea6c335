/*
 * Shows the chat's welcome message, or a hint when there is none, as a single row that opens the
 * page's "welcome" sheet and is disabled while the page is busy.
 */
import { t } from "../foundation/i18n";
import { Card } from "../ui/controls/Card";
import { Row } from "../ui/controls/Row";
import { useInfoPage } from "./infoPage";

export function WelcomeCard() {
  const { chat, isBusy, show } = useInfoPage();
  return (
    <Card padded={false}>
      <Row
        icon="happy-outline"
        tint="#F7971E"
        label={t("Welcome message")}
        description={
          chat.welcome || t("Greet the people who join, with what they should know. Only they see it.")
        }
        descriptionLines={chat.welcome ? 2 : undefined}
        disabled={isBusy}
        onPress={() => show({ name: "welcome" })}
      />
    </Card>
  );
}
