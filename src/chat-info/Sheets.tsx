/*
 * Mounts the sheets that can open over the info page and decides which one is visible. The page
 * keeps a single sheet value: its name selects the sheet, and some values carry more, such as the
 * right to change or the user to report. Rows elsewhere call show with such a value, and closing
 * sets it to null, so these sheets take turns and never compete. The small sheets that need only a
 * list of choices are defined here as well.
 */
import { EXPIRY_OPTIONS, formatExpiry } from "../bubbles/expiry";
import { MuteOptions } from "../chats/MuteOptions";
import { setChatNotifications } from "../chats/notificationLevels";
import { WallpaperSheet } from "../chats/WallpaperSheet";
import { chatNotifications } from "../db/chatNotifications";
import { useDbQuery } from "../db/liveQuery";
import { api } from "../foundation/endpoints";
import { t } from "../foundation/i18n";
import { ReportSheet } from "../people/ReportSheet";
import { ChoiceSheet } from "../ui/ChoiceSheet";
import { BottomSheet } from "../ui/Sheet";
import { useLastGiven } from "../ui/useLastGiven";
import { AddMemberSheet } from "./AddMemberSheet";
import { ExportSheet } from "./export/ExportSheet";
import { PERMISSION_ROWS, useGroupRights, WHO_CAN_CHOICES } from "./groupRights";
import { InviteLinkSheet } from "./InviteLinkSheet";
import { useInfoPage } from "./infoPage";
import { MemberSheet } from "./MemberSheet";
import { PhotoSheet } from "./PhotoSheet";
import { WelcomeSheet } from "./WelcomeSheet";

/** Everything that can open over the page. */
export function Sheets() {
  const { chat, isGroup, sheet, show } = useInfoPage();
  const close = () => show(null);
  // The sheets stay mounted while closed and are merely told whether to be visible. Those about
  // members, photo and permissions exist for groups alone, while the report sheet serves any chat
  // and gets the whole sheet value as its target.
  return (
    <>
      <WallpaperSheet conversationId={chat.id} visible={sheet?.name === "wallpaper"} onClose={close} />
      <NotificationsSheet />
      <ExportSheet />
      <ExpirySheet />
      {isGroup && (
        <>
          <PhotoSheet />
          <WelcomeSheet />
          <PermissionSheet />
          <MemberSheet />
          <AddMemberSheet />
          <InviteLinkSheet conversationId={chat.id} visible={sheet?.name === "inviteLink"} onClose={close} />
        </>
      )}
      <ReportSheet target={sheet?.name === "report" ? sheet : null} onClose={close} />
    </>
  );
}

/**
 * Uses the same query as the row that opens it, so the marked level and the row's description come
 * from one source.
 */
function NotificationsSheet() {
  const { chat, meId, sheet, show, run } = useInfoPage();
  const { level } = useDbQuery((db) => chatNotifications(db, chat.id), [chat.id], ["conversations"]);
  return (
    <BottomSheet
      visible={sheet?.name === "notifications"}
      title={t("Notifications")}
      onClose={() => show(null)}
    >
      <MuteOptions
        current={level}
        onPick={(picked, hours) => {
          // Closes at once instead of waiting for the change. It goes through run, without a
          // message as save would take, so the updated row is the answer the user sees.
          show(null);
          void run(() => setChatNotifications(chat.id, picked, hours, meId));
        }}
      />
    </BottomSheet>
  );
}

function ExpirySheet() {
  const { chat, sheet, show, save } = useInfoPage();
  // Null and 0 both mean off: the value is sent as it is, but the message then says that
  // disappearing messages are off instead of naming a time.
  const change = (seconds: number | null) =>
    save(
      () => api.conversations.setExpiry(chat.id, seconds),
      seconds
        ? t("Messages disappear after {value}", { value: formatExpiry(seconds) })
        : t("Disappearing messages off"),
    );
  // The options keep their values and get an icon by the same rule, a timer for any time and a
  // cross for off. The current value is compared in seconds, so it has to be one of the options to
  // be marked.
  return (
    <ChoiceSheet
      visible={sheet?.name === "expiry"}
      title={t("Disappearing messages")}
      choices={EXPIRY_OPTIONS.map(({ value, label }) => ({
        value,
        label,
        icon: value ? "timer-outline" : "close-circle-outline",
      }))}
      current={chat.expireSeconds}
      onChange={change}
      onClose={() => show(null)}
    />
  );
}

/**
 * One sheet serves all the rights; which one it is about comes with the sheet value, for instance
 * from a press on a permission row.
 */
function PermissionSheet() {
  const { chat, sheet, show, save } = useInfoPage();
  const rights = useGroupRights(chat);
  // The last right is kept so that title and choices do not change while the sheet closes. Before
  // any right was chosen, the first row stands in, so rights[right] has a valid key even though
  // nothing is visible; the list of rows must therefore not be empty.
  const right = useLastGiven(sheet?.name === "right" ? sheet.right : null) ?? PERMISSION_ROWS[0].right;
  const question = PERMISSION_ROWS.find((row) => row.right === right)?.question;
  // Labels are translated only here, since the shared choices hold them untranslated. The value
  // that comes back is saved for the same right that the title asks about.
  return (
    <ChoiceSheet
      visible={sheet?.name === "right"}
      title={question ? t(question) : ""}
      choices={WHO_CAN_CHOICES.map((choice) => ({ ...choice, label: t(choice.label) }))}
      current={rights[right]}
      onChange={(value) =>
        save(() => api.conversations.setPermission(chat.id, right, value), t("Permissions updated"))
      }
      onClose={() => show(null)}
    />
  );
}
