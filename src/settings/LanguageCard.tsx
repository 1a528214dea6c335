/*
 * Lets the person pick the app's language, or follow the phone's. The row shows the present choice
 * and opens a sheet; a pick goes to the language store first and then to the server.
 */
import { useState } from "react";
import { api } from "../foundation/endpoints";
import { type Language, t } from "../foundation/i18n";
import { type LanguageChoice, languageOf, phoneLanguage, useLanguageStore } from "../foundation/language";
import { ChoiceSheet } from "../ui/ChoiceSheet";
import { Row } from "../ui/controls/Row";
import { RowCard } from "../ui/controls/Section";

const CHOICES: LanguageChoice[] = ["auto", "en", "es"];
/** Each in its own language, for those who can't read the present one. */
const NAMES: Record<Language, string> = { en: "English", es: "Español" };

export function LanguageCard() {
  const { choice, choose } = useLanguageStore();
  const [isOpen, setOpen] = useState(false);

  // The local choice does not wait for the request, and a failed request leaves it in place. The
  // server is sent the result of `languageOf`, not the raw choice, which may be "auto".
  const change = (next: LanguageChoice) => {
    choose(next);
    // The service writes notifications in it. The next start says it again.
    api.me.updateCurrentDevice({ language: languageOf(next) }).catch(() => {});
  };
  return (
    <>
      <RowCard>
        <Row
          icon="language"
          tint="#4FACFE"
          label={t("Language")}
          description={labelOf(choice)}
          onPress={() => setOpen(true)}
        />
      </RowCard>
      <ChoiceSheet
        visible={isOpen}
        title={t("Language")}
        choices={CHOICES.map((value) => ({ value, label: labelOf(value), icon: "language" }))}
        current={choice}
        onChange={change}
        onClose={() => setOpen(false)}
      />
    </>
  );
}

/**
 * "es" gives "Español". For "auto" on a phone set to Spanish, the phone's language is put into the
 * sentence: "Same as the phone (Español)".
 */
function labelOf(choice: LanguageChoice) {
  if (choice !== "auto") return NAMES[choice];
  return t("Same as the phone ({name})", { name: NAMES[phoneLanguage().language] });
}
