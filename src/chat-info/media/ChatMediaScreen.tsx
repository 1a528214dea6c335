/*
 * Shows what a chat has shared under three tabs, behind the lock of that chat. The id comes from
 * the route, and three database queries give the lists. Their lengths label the tabs and decide
 * which one is open at first. Just the open tab has its list mounted: `MonthList` groups the items
 * by month, and the row components draw them.
 */
import { Stack, useLocalSearchParams } from "expo-router";
import { useState } from "react";
import { StyleSheet, useWindowDimensions, View } from "react-native";
import { useDbQuery } from "../../db/liveQuery";
import { filesIn, linksIn, mediaIn, type SharedMedia } from "../../db/sharedContent";
import { useUsersById } from "../../db/useUsersById";
import { t } from "../../foundation/i18n";
import { BehindChatLock } from "../../locks/LockedGate";
import { Segmented } from "../../ui/controls/Segmented";
import { COLUMN_WIDTH, ListPage } from "../../ui/ListPage";
import { FileRow } from "./FileRow";
import { LinkRow } from "./LinkRow";
import { MonthList } from "./MonthList";
import { PICTURES_PER_ROW, PictureRow, pictureRowHeight, pictureSize } from "./PictureRow";

/** Everything that a chat has shared. */
export function ChatMediaScreen() {
  // It is also the `key` of `SharedContent`, so another chat starts with fresh state instead of
  // the tab picked in the last one.
  const { id } = useLocalSearchParams<{ id: string }>();
  return (
    <BehindChatLock conversationId={id}>
      {/* Again, since a closed lock puts another title there. */}
      <Stack.Screen options={{ title: t("Media, links & files") }} />
      <SharedContent key={id} id={id} />
    </BehindChatLock>
  );
}

type Tab = "media" | "files" | "links";

function SharedContent({ id }: { id: string }) {
  // All three lists are read whichever tab is open, since the counts and the choice of the first
  // tab need them.
  const media = useDbQuery((db) => mediaIn(db, id, 1000), [id], ["messages"]);
  const files = useDbQuery((db) => filesIn(db, id, 500), [id], ["messages"]);
  const links = useDbQuery((db) => linksIn(db, id, 500), [id], ["messages"]);
  const usersById = useUsersById();
  // What stands before the first space: "Ada Lovelace" becomes "Ada". A sender who is not among
  // the known users becomes "Someone".
  const firstName = (userId: string) => usersById.get(userId)?.displayName.split(" ", 1)[0] ?? t("Someone");
  // The order matters beyond the looks: the first tab with content is the one that opens. `as
  // const` keeps the ids literal, so that they fit `Tab`.
  const tabs = [
    { id: "media", label: t("Media"), count: media.length },
    { id: "files", label: t("Files"), count: files.length },
    { id: "links", label: t("Links"), count: links.length },
  ] as const;
  // Null until somebody picks a tab, which keeps a real choice apart from the default.
  const [picked, pick] = useState<Tab | null>(null);
  // With no media, 4 files and 2 links, "files" opens; with nothing at all, "media". Before a pick
  // this is worked out on each render, so it can move when content arrives. A picked tab stays,
  // even when its list is empty.
  const shown = picked ?? tabs.find(({ count }) => count > 0)?.id ?? "media";
  return (
    <ListPage>
      <Segmented options={tabs} value={shown} onChange={pick} />
      {shown === "media" && <Pictures items={media} />}
      {shown === "files" && (
        <MonthList
          items={files}
          nameOf={placeOf}
          drawRow={([file]) => (
            // A row that is used again must not look busy with another file.
            <FileRow key={file.attachment.blobId} file={file} sender={firstName(file.senderId)} />
          )}
          empty={{
            title: t("No files yet"),
            text: t("Send a PDF, a spreadsheet or anything else from the + menu."),
          }}
        />
      )}
      {shown === "links" && (
        <MonthList
          items={links}
          nameOf={({ url }) => url}
          drawRow={([link]) => <LinkRow link={link} sender={firstName(link.senderId)} />}
          empty={{ title: t("No links yet"), text: t("Links sent in this chat are collected here.") }}
        />
      )}
    </ListPage>
  );
}

function Pictures({ items }: { items: SharedMedia[] }) {
  // Just the first guess, so that the first render has a size. `onLayout` then puts the measured
  // width in its place.
  const { width: windowWidth } = useWindowDimensions();
  // Right on every phone; beside the chats there can be less room.
  const [width, setWidth] = useState(Math.min(windowWidth, COLUMN_WIDTH));
  // Both the pictures and the fixed row height come from this one value. Were they to differ, the
  // list would place rows at heights that they do not have.
  const size = pictureSize(width);
  return (
    <View onLayout={({ nativeEvent }) => setWidth(nativeEvent.layout.width)} style={styles.fill}>
      <MonthList
        items={items}
        perRow={PICTURES_PER_ROW}
        nameOf={placeOf}
        drawRow={(row) => <PictureRow items={row} size={size} />}
        rowHeight={pictureRowHeight(size)}
        empty={{
          title: t("No photos or videos yet"),
          text: t("Photos and videos sent in this chat show up here."),
        }}
      />
    </View>
  );
}

/**
 * `MonthList` joins this to the message id, so several pictures or files of one message get
 * different keys.
 */
const placeOf = ({ place }: { place: number }) => place;

const styles = StyleSheet.create({ fill: { flex: 1 } });
