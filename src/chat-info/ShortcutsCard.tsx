import { router } from "expo-router";
import { useChatWallpaper } from "../chats/wallpapers";
import { useE2eeStore } from "../crypto/e2eeStore";
import { useDbQuery } from "../db/liveQuery";
import { listStarred } from "../db/messageQueries";
import { isBuilt } from "../foundation/comingScreens";
import { t } from "../foundation/i18n";
import { Row } from "../ui/controls/Row";
import { RowCard } from "../ui/controls/Section";
import { useInfoPage } from "./infoPage";

/** To what belongs to the chat. */
export function ShortcutsCard() {
  const { chat } = useInfoPage();
  return (
    <RowCard>
      <WallpaperRow />
      {isBuilt("starred") && <StarredRow />}
      {isBuilt("chat/[id]/wrapped") && !chat.noteToSelf && <WrappedRow />}
      <EncryptionRow />
      {isBuilt("chat/[id]/map") && <MapRow />}
    </RowCard>
  );
}

function WallpaperRow() {
  const { chat, show } = useInfoPage();
  const name = useChatWallpaper(chat.id)?.name ?? t("Plain background");
  return (
    <Row
      icon="image-outline"
      tint="#C05BD8"
      label={t("Wallpaper")}
      description={name + t(" · only on this phone")}
      onPress={() => show({ name: "wallpaper" })}
    />
  );
}

function StarredRow() {
  const { id } = useInfoPage().chat;
  const starredCount = useDbQuery((db) => listStarred(db, id).length, [id], ["messages"]);
  return (
    <Row
      icon="star-outline"
      tint="#E0A100"
      label={t("Starred messages")}
      description={starredCount === 0 ? t("None yet") : t("{starredCount} in this chat", { starredCount })}
      onPress={() => router.push({ pathname: "/starred", params: { conversationId: id } })}
    />
  );
}

function WrappedRow() {
  const { id } = useInfoPage().chat;
  return (
    <Row
      icon="sparkles"
      tint="#F7971E"
      label={t("{value} Wrapped", { value: new Date().getFullYear() })}
      description={t("This chat's year in numbers")}
      onPress={() => router.push({ pathname: "/chat/[id]/wrapped", params: { id } })}
    />
  );
}

function EncryptionRow() {
  const { chat, isGroup, otherId } = useInfoPage();
  const waiting = useE2eeStore((store) => store.waiting[chat.id]);
  const isSealed = chat.e2eeSince !== null || waiting?.length === 0;
  const hasCode = !isGroup && otherId !== undefined;

  const sealedText = hasCode
    ? t("End-to-end encrypted. Tap to verify the security code.")
    : t("Messages are end-to-end encrypted.");
  const open = () => {
    if (hasCode) router.push({ pathname: "/security/[userId]", params: { userId: otherId } });
    else router.push("/encryption");
  };
  return (
    <Row
      icon="lock-closed"
      tint="#1FA971"
      label={t("Encryption")}
      description={isSealed ? sealedText : t("Encrypted end to end once everyone has updated Tolvex.")}
      onPress={hasCode || isBuilt("encryption") ? open : undefined}
    />
  );
}

function MapRow() {
  const { id } = useInfoPage().chat;
  return (
    <Row
      icon="map-outline"
      tint="#12A5C9"
      label={t("Map & live location")}
      description={t("Share where you are with this chat")}
      onPress={() => router.push({ pathname: "/chat/[id]/map", params: { id } })}
    />
  );
}
