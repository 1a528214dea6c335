/*
 * Lists a group's permissions, one row for each right, with the current choice beneath it. A press
 * passes the right to the page's sheet state, and the sheet opened by it makes the change.
 */
import { t } from "../foundation/i18n";
import { Row } from "../ui/controls/Row";
import { Section } from "../ui/controls/Section";
import { CommunityRow } from "./CommunityRow";
import { PERMISSION_ROWS, useGroupRights, WHO_CAN_CHOICES } from "./groupRights";
import { useInfoPage } from "./infoPage";

/** Who may do what in a group. */
export function PermissionsSection() {
  const { chat, isBusy, show } = useInfoPage();
  const rights = useGroupRights(chat);
  return (
    <Section label={t("PERMISSIONS")}>
      {PERMISSION_ROWS.map(({ right, label, question, icon }) => {
        // A value that matches none of the choices leaves the description empty instead of
        // failing. The spoken text uses the full question, because the short label says little
        // without the layout around it.
        const choice = WHO_CAN_CHOICES.find(({ value }) => value === rights[right]);
        const current = choice ? t(choice.label) : "";
        return (
          <Row
            key={right}
            icon={icon}
            tint="#8A93AD"
            label={t(label)}
            description={current}
            spoken={`${t(question)}: ${current}`}
            disabled={isBusy}
            onPress={() => show({ name: "right", right })}
          />
        );
      })}
      {chat.communityId && <CommunityRow communityId={chat.communityId} />}
    </Section>
  );
}
