import { router } from "expo-router";
import { t } from "../foundation/i18n";
import { Button } from "../ui/Button";
import { EmptyState } from "../ui/EmptyState";

/** For an address that leads nowhere: says so, and shows the way to the chats. */
export function DeadEnd({ title, text }: { title: string; text: string }) {
  return (
    <EmptyState
      icon="compass-outline"
      title={title}
      text={text}
      action={<Button title={t("Go to chats")} onPress={() => router.replace("/")} />}
    />
  );
}
