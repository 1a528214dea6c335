/*
 * Leads through the steps of getting keys, each step a page that names the next one through its
 * callbacks.
 */
import { useState } from "react";
import { t } from "../../foundation/i18n";
import { Button } from "../../ui/Button";
import { GateLayout } from "../../ui/GateLayout";
import { CreateKeys } from "./CreateKeys";
import { EnterPhrase } from "./EnterPhrase";
import { FromOtherPhone } from "./FromOtherPhone";

/** Gets the account's keys onto this phone: with the recovery phrase, from another phone, or new ones instead. */
export function RestoreKeys({ onDone }: { onDone: () => void }) {
  const [step, setStep] = useState<"enter" | "other-phone" | "start-over" | "done">("enter");
  switch (step) {
    case "enter":
      return (
        <EnterPhrase
          onRestored={() => setStep("done")}
          onOtherPhone={() => setStep("other-phone")}
          onStartOver={() => setStep("start-over")}
        />
      );
    // Going back unmounts the page, which stops its polling and drops its key pair.
    case "other-phone":
      return <FromOtherPhone onRestored={() => setStep("done")} onBack={() => setStep("enter")} />;
    // CreateKeys ends the flow itself, without the "done" page below. If another device was
    // quicker to set up keys, the person returns to the phrase, as there are now keys to restore.
    case "start-over":
      return <CreateKeys startOver onOvertaken={() => setStep("enter")} onDone={onDone} />;
    case "done":
      return (
        <GateLayout
          icon="shield-checkmark"
          title={t("Your chats are unlocked")}
          subtitle={t("Your messages are back on this phone, still end-to-end encrypted.")}
          footer={<Button title={t("Start chatting")} size="lg" onPress={onDone} />}
        />
      );
  }
}
