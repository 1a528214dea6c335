/*
 * Links from the info page to what belongs to the chat, with a short summary on most rows taken
 * from the local database or a store. The wallpaper and export rows open a sheet over the page,
 * while the others navigate to a page of their own and pass the chat's id where that page needs
 * it. Each row reads its own data, so a change to one count concerns that row and not the whole
 * card.
 */
import { router } from "expo-router";
import { useChatWallpaper } from "../chats/wallpapers";
import { useE2eeStore } from "../crypto/e2eeStore";
import { useDbQuery } from "../db/liveQuery";
import { listStarred } from "../db/messageQueries";
import { sharedCounts } from "../db/sharedContent";
import { t, tn } from "../foundation/i18n";
import { plansIn } from "../plans/planQueries";
import { Row } from "../ui/controls/Row";
import { RowCard } from "../ui/controls/Section";
import { useInfoPage } from "./infoPage";
import { sharedSummary } from "./summaries";

/** To what belongs to the chat. */
export function ShortcutsCard() {
  const { chat } = useInfoPage();
  // Only Wrapped is left out for a note to self; the other rows make sense without a second person
  // too.
  return (
    <RowCard>
      <WallpaperRow />
      <StarredRow />
      {!chat.noteToSelf && <WrappedRow />}
      <MediaRow />
      <EncryptionRow />
      <PlansRow />
      <MapRow />
      <ExportRow />
    </RowCard>
  );
}

function WallpaperRow() {
  const { chat, show } = useInfoPage();
  // No wallpaper set, or one without a name, reads as the plain background.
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
  // The query reduces the list to its length, so the row deals with a plain number: 0 gives "None
  // yet", 3 gives "3 in this chat".
  const starredCount = useDbQuery((db) => listStarred(db, id).length, [id], ["messages"]);
  return (
    <Row
      icon="star-outline"
      tint="#E0A100"
      label={t("Starred messages")}
      description={starredCount === 0 ? t("None yet") : t("{starredCount} in this chat", { starredCount })}
      onPress={() => router.navigate({ pathname: "/starred", params: { conversationId: id } })}
    />
  );
}

function WrappedRow() {
  const { id } = useInfoPage().chat;
  // The year is the device's own at the moment of drawing, so the label moves on by itself after
  // New Year. The route gets no year, just the chat.
  return (
    <Row
      icon="sparkles"
      tint="#F7971E"
      label={t("{value} Wrapped", { value: new Date().getFullYear() })}
      description={t("This chat's year in numbers")}
      onPress={() => router.navigate({ pathname: "/chat/[id]/wrapped", params: { id } })}
    />
  );
}

function MediaRow() {
  const { id } = useInfoPage().chat;
  // The counts are put into words by sharedSummary. In this row, as in others with an ampersand in
  // the label, the spoken text writes out "and" for screen readers.
  const counts = useDbQuery((db) => sharedCounts(db, id), [id], ["messages"]);
  return (
    <Row
      icon="images-outline"
      tint="#12A594"
      label={t("Media, links & files")}
      spoken={t("Media, links and files")}
      description={sharedSummary(counts)}
      onPress={() => router.navigate({ pathname: "/chat/[id]/media", params: { id } })}
    />
  );
}

function EncryptionRow() {
  const { chat, isGroup, otherId } = useInfoPage();
  const waiting = useE2eeStore((store) => store.waiting[chat.id]);
  // Sealed when the chat has a start of encryption, or when the list of those waited for is known
  // and empty. An unknown list does not count: undefined?.length is undefined and not 0, so the
  // row then promises nothing. An empty list gives true, a list with one entry false.
  const isSealed = chat.e2eeSince !== null || waiting?.length === 0;
  // A security code is compared with one particular person, so groups and chats without another
  // person have none.
  const hasCode = !isGroup && otherId !== undefined;

  const sealedText = hasCode
    ? t("End-to-end encrypted. Tap to verify the security code.")
    : t("Messages are end-to-end encrypted.");
  // Branches on the same flag as the text above, so "Tap to verify" appears only where the tap
  // does lead to the code. All other chats open the general page about encryption.
  const open = () => {
    if (hasCode) router.navigate({ pathname: "/security/[userId]", params: { userId: otherId } });
    else router.navigate("/encryption");
  };
  return (
    <Row
      icon="lock-closed"
      tint="#1FA971"
      label={t("Encryption")}
      description={isSealed ? sealedText : t("Encrypted end to end once everyone has updated Tolvex.")}
      onPress={open}
    />
  );
}

function PlansRow() {
  const { id } = useInfoPage().chat;
  // With 0 plans the row suggests what a plan could be instead of showing a zero; 1 gives "1 plan"
  // and 4 gives "4 plans".
  const count = useDbQuery((db) => plansIn(db, id).length, [id], ["plans"]);
  return (
    <Row
      icon="airplane-outline"
      tint="#EB5757"
      label={t("Plans & shared expenses")}
      spoken={t("Plans and shared expenses")}
      description={count === 0 ? t("Trips, dinners, weekends") : tn(count, "1 plan", "{count} plans")}
      onPress={() => router.navigate({ pathname: "/chat/[id]/plans", params: { id } })}
    />
  );
}

/**
 * Has no summary to load: the description is fixed, and whatever is being shared shows only on the
 * map's own page.
 */
function MapRow() {
  const { id } = useInfoPage().chat;
  return (
    <Row
      icon="map-outline"
      tint="#12A5C9"
      label={t("Map & live location")}
      spoken={t("Map and live location")}
      description={t("Share where you are with this chat")}
      onPress={() => router.navigate({ pathname: "/chat/[id]/map", params: { id } })}
    />
  );
}

/**
 * Does not start the export. It opens the sheet for it, so a stray tap writes no file.
 */
function ExportRow() {
  const { show } = useInfoPage();
  return (
    <Row
      icon="download-outline"
      tint="#8A93AD"
      label={t("Export chat")}
      description={t("Save its messages to a file")}
      onPress={() => show({ name: "export" })}
    />
  );
}
