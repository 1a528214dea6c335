/*
 * Builds the chat settings: starred messages, wallpaper, ringing, data use in calls, and storage.
 * Each row with state or a query of its own is a separate component, so opening a sheet or getting
 * a new count renders that row and not the whole section. Rows and texts that rely on a platform
 * ability appear only where the platform reports it.
 */
import { router } from "expo-router";
import { useState } from "react";
import { askForNativeCalls } from "../calls/phone/bindNativeCalls";
import { nativeCalls } from "../calls/phone/nativeCallsInUse";
import { WallpaperSheet } from "../chats/WallpaperSheet";
import { useDbQuery } from "../db/liveQuery";
import { listStarred } from "../db/messageQueries";
import { t, tn } from "../foundation/i18n";
import { usePrefsStore } from "../foundation/prefs";
import { CALL_DATA_SAVER_CHOICES, callDataSaverLabel } from "../foundation/rules/dataSaver";
import { useHiddenChats } from "../locks/chatLock";
import { mobileData } from "../platform/mobileData";
import { wallpaperFor } from "../ui/art";
import { ChoiceSheet } from "../ui/ChoiceSheet";
import { Row } from "../ui/controls/Row";
import { Section } from "../ui/controls/Section";
import { toast } from "../ui/toast";

export function ChatsSection() {
  return (
    <Section label={t("CHATS")}>
      <StarredRow />
      <WallpaperRow />
      {nativeCalls.exists && <RingRow />}
      <DataSaverRow />
      <Row
        icon="server"
        tint="#12A5C9"
        label={t("Storage and data")}
        description={
          mobileData.isTold
            ? t("What chats keep on this phone, and voice messages on mobile data")
            : t("Opened photos, videos, voice messages and files kept on this phone")
        }
        onPress={() => router.navigate("/storage")}
      />
    </Section>
  );
}

/**
 * Rendered only where nativeCalls.exists. The row shows no on or off state: each tap asks again.
 */
function RingRow() {
  const ask = async () => {
    // A refusal shows nothing here; only a granted request is confirmed.
    if (await askForNativeCalls()) toast(t("Calls ring like phone calls"), "success");
  };
  return (
    <Row
      icon="call"
      tint="#1FA971"
      label={t("Ring like phone calls")}
      description={t(
        "Friends' calls ring on the lock screen like regular calls. Asks for the phone and microphone.",
      )}
      onPress={() => void ask()}
    />
  );
}

function WallpaperRow() {
  // Selects just the name, so other preference changes don't render this row. It is undefined when
  // no wallpaper belongs to the stored value, and the row then says "Plain background". The sheet
  // gets null as its chat, because this choice is the default and not that of one conversation.
  const name = usePrefsStore(({ defaultWallpaper }) => wallpaperFor(defaultWallpaper)?.name);
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <Row
        icon="image"
        tint="#C05BD8"
        label={t("Chat wallpaper")}
        description={name ?? t("Plain background")}
        onPress={() => setOpen(true)}
      />
      <WallpaperSheet conversationId={null} visible={isOpen} onClose={() => setOpen(false)} />
    </>
  );
}

function DataSaverRow() {
  const { callDataSaver, set } = usePrefsStore();
  const [isOpen, setOpen] = useState(false);
  // "mobile" makes sense only if the platform can tell that the phone is on mobile data, so
  // elsewhere the choice is left out. The remaining choices keep their order.
  const choices = CALL_DATA_SAVER_CHOICES.filter((choice) => choice !== "mobile" || mobileData.isTold);
  return (
    <>
      <Row
        icon="cellular"
        tint="#12A594"
        label={t("Use less data for calls")}
        description={callDataSaverLabel(callDataSaver)}
        onPress={() => setOpen(true)}
      />
      <ChoiceSheet
        visible={isOpen}
        title={t("Use less data for calls")}
        note={t("Video in calls goes out and comes in at a lower quality. Voices sound the same.")}
        choices={choices.map((value) => ({ value, label: callDataSaverLabel(value), icon: "cellular" }))}
        current={callDataSaver}
        onChange={(value) => set({ callDataSaver: value })}
        onClose={() => setOpen(false)}
      />
    </>
  );
}

function StarredRow() {
  const hiddenChats = useHiddenChats();
  // Applies the same hidden-chat filter as the list that the row opens, so that the number matches
  // what is shown there and doesn't give away stars in hidden chats. With five stars, two of them
  // in a hidden chat, it says 3.
  const count = useDbQuery(
    (db) => listStarred(db).filter(({ conversationId }) => !hiddenChats.has(conversationId)).length,
    [hiddenChats],
    ["messages"],
  );
  // At zero the description explains how to star a message, but the row still opens the list,
  // which has an empty state of its own.
  return (
    <Row
      icon="star"
      tint="#E0A100"
      label={t("Starred messages")}
      description={
        count === 0
          ? t("Hold a message and tap Star to keep it here.")
          : tn(count, "1 message", "{count} messages")
      }
      onPress={() => router.navigate("/starred")}
    />
  );
}
