/*
 * Shows how many people are blocked, opens the sheet that lists them, and links to the server's
 * privacy policy and terms. The count comes from the local database, while the two pages open
 * outside the app through `Linking`.
 */
import { useState } from "react";
import { Linking } from "react-native";
import { useDbQuery } from "../db/liveQuery";
import { listBlockedUsers } from "../db/peopleQueries";
import { t, tn } from "../foundation/i18n";
import { apiUrl } from "../foundation/serverAddress";
import { Row } from "../ui/controls/Row";
import { Section } from "../ui/controls/Section";
import { BlockedPeopleSheet } from "./BlockedPeopleSheet";

export function SafetySection() {
  // Only the number is kept, as the row needs no names. 0 gets its own sentence, 1 gives "1
  // person" and 3 gives "3 people".
  const blocked = useDbQuery((db) => listBlockedUsers(db).length, [], ["users"]);
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <Section label={t("SAFETY")}>
        <Row
          icon="hand-left"
          tint="#EB5757"
          label={t("Blocked people")}
          description={
            blocked === 0
              ? t("Nobody. Block someone from their chat details.")
              : tn(blocked, "1 person", "{count} people")
          }
          onPress={() => setOpen(true)}
        />
        <ServerPages />
      </Section>
      <BlockedPeopleSheet visible={isOpen} onClose={() => setOpen(false)} />
    </>
  );
}

/** One part of the card: no line stands between them. */
function ServerPages() {
  return (
    <>
      <Row
        icon="document-text"
        tint="#8A93AD"
        label={t("Privacy policy")}
        description={t("What this server stores and who to contact")}
        onPress={() => openServerPage("/privacy")}
      />
      <Row
        icon="book"
        tint="#8A93AD"
        label={t("Terms of use")}
        description={t("The few rules for using Tolvex")}
        onPress={() => openServerPage("/terms")}
      />
    </>
  );
}

/**
 * The path is appended as it is, so it must start with a slash. The address is read at the time of
 * the press, and a failure to open shows no message.
 */
function openServerPage(path: string) {
  Linking.openURL(apiUrl() + path).catch(() => {}); // a phone may have no browser
}
