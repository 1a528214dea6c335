/*
 * Chooses what stands above a chat: the selection's header while messages are being selected,
 * otherwise the title with its buttons. The normal header draws nothing in place but hands its
 * options to the navigator's screen.
 */
import { router, Stack } from "expo-router";
import { useMemo } from "react";
import { StyleSheet, View } from "react-native";
import { t } from "../../foundation/i18n";
import { HEADER_PARTS } from "../../ui/headerParts";
import { IconButton } from "../../ui/IconButton";
import { useChatControls, useChatFacts, usePanel } from "../chatControls";
import { CallButtons } from "./CallButtons";
import { ChatTitle } from "./ChatTitle";
import { SelectionHeader } from "./SelectionHeader";

export function ChatHeader() {
  // An empty selection still counts as selecting; only null brings the normal header back.
  const isSelecting = usePanel(({ selection }) => selection !== null);
  return isSelecting ? <SelectionHeader /> : <NormalHeader />;
}

/** The navigator draws it outside the chat, and draws itself anew with every change: so it gets plain values. */
function NormalHeader() {
  const { id, meId } = useChatControls();
  const { conversation, title, otherUser, usersById, activeMemberIds } = useChatFacts();
  // Without a conversation kind stays undefined and left is true, so the title gets no chat and
  // the call buttons stay away.
  const {
    kind,
    noteToSelf = false,
    channel = false,
    community = false,
    avatarBlobId = null,
    left = true,
  } = conversation ?? {};
  // A call needs someone else in the chat, so one active member isn't enough.
  const canCall = !left && activeMemberIds.length > 1;
  // Kept until a value in the list below changes, as fresh options on each render would make the
  // navigator draw again. Whatever the functions inside use must be in that list, or the header
  // would show old values.
  const options = useMemo(() => {
    const chat = kind && { kind, noteToSelf, channel, community, avatarBlobId };
    return {
      headerBackVisible: true,
      headerLeft: HEADER_PARTS.headerLeft,
      headerTitle: () => <ChatTitle {...{ id, meId, title, chat, otherUser, usersById, activeMemberIds }} />,
      headerRight: () => (
        <View style={styles.buttons}>
          {canCall && <CallButtons chatId={id} />}
          <IconButton
            icon="map-outline"
            variant="plain"
            accessibilityLabel={t("Chat map")}
            onPress={() => router.navigate({ pathname: "/chat/[id]/map", params: { id } })}
          />
        </View>
      ),
      title,
    };
  }, [
    id,
    meId,
    title,
    otherUser,
    usersById,
    activeMemberIds,
    kind,
    noteToSelf,
    channel,
    community,
    avatarBlobId,
    canCall,
  ]);
  return <Stack.Screen options={options} />;
}

const styles = StyleSheet.create({ buttons: { flexDirection: "row" } });
