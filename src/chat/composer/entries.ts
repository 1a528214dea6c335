import { router } from "expo-router";
import type { ComponentType } from "react";
import { msg } from "../../foundation/i18n";
import { pickDocuments } from "../../media-edit/pickDocuments";
import { OPENS_CAMERA } from "../../platform/hasCamera";
import { CAN_RECORD } from "../../platform/microphone";
import { canRecordVideo } from "../../platform/VideoNoteCamera";
import type { Color } from "../../ui/colors";
import type { IconName } from "../../ui/Icon";
import type { ChatControls } from "../chatControls";
import { attachFromCamera, attachFromLibrary, attachVideoNote } from "./attachMedia";
import { CallPlanSheet } from "./CallPlanSheet";
import { ContactSheet } from "./ContactSheet";
import { CountdownSheet } from "./CountdownSheet";
import { GamesSheet } from "./games/GamesSheet";
import { sendFiles } from "./sendFiles";
import { sendPlace } from "./sendPlace";
import { StickerButton } from "./stickers/StickerButton";
import { VoiceNoteEntry } from "./VoiceNoteEntry";

interface AttachLook {
  key: string;
  label: string;
  icon: IconName;
  color: Color;
  /** Not offered among one's own notes. */
  needsOthers?: true;
  /** False where this device can't do it. */
  isOffered?: boolean;
  needsCamera?: true;
}

/** Chosen, it does something at once, or opens a sheet of its own. What `choose` throws is told to the person. */
export type AttachEntry = AttachLook &
  ({ choose: (tools: AttachTools) => unknown } | { Sheet: ComponentType<AttachSheetProps> });

export interface AttachTools {
  controls: ChatControls;
  /** What stands in the field, or is still to be written. */
  sendLater: () => void;
}

export interface AttachSheetProps {
  visible: boolean;
  onClose: () => void;
}

export interface RecorderProps {
  /** Something is written or being edited. It stays mounted: a recording may be waiting in it. */
  hidden: boolean;
  onExpand: (isExpanded: boolean) => void;
}

interface ComposerEntries {
  /** Small buttons, behind the one that opens the attach menu. */
  beforeField: Readonly<Record<string, ComponentType>>;
  /** While nothing is written it has the send button's place, and expanded the whole row. */
  insteadOfField: ComponentType<RecorderProps> | null;
  attachMenu: readonly AttachEntry[];
}

/**
 * What can be sent beside typed words, by its place in the composer. A new kind adds its entry here and changes
 * nothing else around the field.
 */
export const ENTRIES: ComposerEntries = {
  beforeField: { stickers: StickerButton },
  insteadOfField: CAN_RECORD ? VoiceNoteEntry : null,
  attachMenu: [
    {
      ...{ key: "library", label: msg("Gallery"), icon: "images", color: "#5B4BFF" },
      choose: attachFromLibrary,
    },
    {
      ...{ key: "camera", label: msg("Camera"), icon: "camera", color: "#C471ED" },
      isOffered: OPENS_CAMERA,
      choose: attachFromCamera,
    },
    {
      ...{ key: "videonote", label: msg("Video message"), icon: "videocam", color: "#E5484D" },
      ...{ isOffered: canRecordVideo(), needsCamera: true },
      choose: attachVideoNote,
    },
    {
      ...{ key: "file", label: msg("Document"), icon: "document-text", color: "#3E63DD" },
      async choose({ controls }) {
        const replyToId = controls.replyToId();
        sendFiles(controls, await pickDocuments(), replyToId);
      },
    },
    {
      ...{ key: "contact", label: msg("Contact"), icon: "person-circle", color: "#14B8A6" },
      Sheet: ContactSheet,
    },
    {
      ...{ key: "poll", label: msg("Poll"), icon: "stats-chart", color: "#F2994A", needsOthers: true },
      choose: ({ controls: { id } }) =>
        router.navigate({ pathname: "/poll/new", params: { conversationId: id } }),
    },
    {
      ...{ key: "plan", label: msg("Plan & costs"), icon: "airplane", color: "#EB5757" },
      choose: ({ controls: { id } }) => router.navigate({ pathname: "/chat/[id]/plans", params: { id } }),
    },
    {
      ...{ key: "meetup", label: msg("Meetup"), icon: "navigate", color: "#12C2E9", needsOthers: true },
      choose: ({ controls: { id } }) =>
        router.navigate({ pathname: "/meetup/new", params: { conversationId: id } }),
    },
    {
      ...{ key: "live", label: msg("Live location"), icon: "radio", color: "#1FA971", needsOthers: true },
      choose: ({ controls: { id } }) => router.navigate({ pathname: "/chat/[id]/map", params: { id } }),
    },
    {
      ...{ key: "location", label: msg("Location"), icon: "location", color: "#2D9CDB" },
      choose: ({ controls }) => sendPlace(controls),
    },
    {
      ...{ key: "games", label: msg("Games"), icon: "dice", color: "#FF6B9A", needsOthers: true },
      Sheet: GamesSheet,
    },
    {
      ...{ key: "countdown", label: msg("Countdown"), icon: "hourglass", color: "#8E4EC6" },
      Sheet: CountdownSheet,
    },
    {
      ...{
        key: "callplan",
        label: msg("Schedule call"),
        icon: "calendar",
        color: "#16A34A",
        needsOthers: true,
      },
      Sheet: CallPlanSheet,
    },
    {
      ...{ key: "schedule", label: msg("Send later"), icon: "time", color: "#0EA5E9" },
      choose: ({ sendLater }) => sendLater(),
    },
  ],
};
