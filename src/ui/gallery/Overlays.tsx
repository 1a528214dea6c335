/*
 * Opens the app's sheets, questions, notices and toasts from rows of buttons. One state says which
 * of the three sheets is open, and their rows close it or lead on to another. Questions are
 * promises: the code waits for the answer and reports it in a toast. Nothing is really deleted,
 * saved or sent.
 */
import { useState } from "react";
import { ScrollView, View } from "react-native";
import { ask, confirm, tell } from "../ask";
import { Button } from "../Button";
import { Icon } from "../Icon";
import { BottomSheet, SheetRow, SheetScroll } from "../Sheet";
import { whenSheetsSettled } from "../sheets";
import { TextField } from "../TextField";
import { Spacing, useTheme } from "../theme";
import { toast } from "../toast";
import { Row } from "./Row";

/**
 * Null when no sheet is open.
 */
type Open = "menu" | "list" | "form" | null;

/**
 * "Song 1" to "Song 40", enough to make the list scroll inside its sheet. The texts differ, so
 * they can serve as keys.
 */
const songs = Array.from({ length: 40 }, (_, index) => `Song ${index + 1}`);

export function Overlays() {
  const theme = useTheme();
  // A single value keeps two sheets from being asked for at once: "Mute" goes from "menu" straight
  // to "list", which closes the one and opens the other in the same update.
  const [open, setOpen] = useState<Open>(null);
  const close = () => setOpen(null);
  // Runs from the "Question" button, where no sheet is open and closing changes nothing, and from
  // the menu's "Delete chat" row, where the sheet has to go first.
  const deleteChat = async () => {
    close();
    // `close` only asks for a new render, so the sheet is still there when this line is reached.
    // Without the wait, the question would come up while the sheet is leaving.
    await whenSheetsSettled();
    // Holds the function until the question is answered; the answer only picks the words and the
    // look of the toast.
    const isSure = await confirm({
      title: "Delete this chat?",
      message:
        "Its messages go from all your devices, and it leaves your chat list until a new message comes.",
      action: "Delete",
      destructive: true,
    });
    toast(isSure ? "Deleted" : "Kept", isSure ? "success" : "info");
  };
  // Needs no wait for sheets, since its button stands on the page itself. The toast shows the
  // answer as it comes, to make visible what `ask` returns for each button.
  const choose = async () => {
    const answer = await ask({
      title: "Where from?",
      buttons: [
        { key: "camera", label: "Take a photo" },
        { key: "library", label: "Choose from the library" },
        { key: "cancel", label: "Cancel", style: "cancel" },
      ],
    });
    toast(`Answer: ${answer}`);
  };
  // The sheets are always rendered, and `visible` alone opens and closes them.
  return (
    <>
      <Row>
        <Button title="Menu" variant="secondary" onPress={() => setOpen("menu")} />
        <Button title="Long list" variant="secondary" onPress={() => setOpen("list")} />
        <Button title="Form" variant="secondary" onPress={() => setOpen("form")} />
      </Row>
      <Row>
        <Button title="Question" variant="secondary" onPress={deleteChat} />
        <Button title="Choice" variant="secondary" onPress={choose} />
        <Button
          title="Notice"
          variant="secondary"
          onPress={() => tell("Could not save", "Could not reach the server. Check your connection.")}
        />
      </Row>
      <Row>
        <Button title="Info" variant="secondary" onPress={() => toast("Link copied")} />
        <Button title="Success" variant="secondary" onPress={() => toast("Sent to three chats", "success")} />
        <Button
          title="Error"
          variant="secondary"
          onPress={() => toast("Could not reach the server. Check your connection.", "error")}
        />
      </Row>

      <BottomSheet ownScroll visible={open === "menu"} onClose={close}>
        <SheetRow
          icon={<Icon name="pin-outline" size={22} color={theme.text} />}
          label="Pin"
          onPress={close}
        />
        <SheetRow
          icon={<Icon name="notifications-off-outline" size={22} color={theme.text} />}
          label="Mute"
          trailing={<Icon name="chevron-forward" size={18} color={theme.textTertiary} />}
          onPress={() => setOpen("list")}
        />
        <SheetRow
          icon={<Icon name="trash-outline" size={22} color={theme.danger} />}
          label="Delete chat"
          destructive
          onPress={deleteChat}
        />
      </BottomSheet>
      <BottomSheet ownScroll visible={open === "list"} onClose={close} title="Songs">
        <SheetScroll>
          <ScrollView>
            {songs.map((song) => (
              <SheetRow key={song} label={song} onPress={close} />
            ))}
          </ScrollView>
        </SheetScroll>
      </BottomSheet>
      <BottomSheet ownScroll visible={open === "form"} onClose={close} title="New call link">
        <View style={{ gap: Spacing.three, paddingHorizontal: Spacing.four }}>
          <TextField label="Name (optional)" placeholder="Friday catch-up" />
          <Button title="Create and share" onPress={close} />
        </View>
      </BottomSheet>
    </>
  );
}
