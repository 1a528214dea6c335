/*
 * Gathers the privacy choices, which live in two places. Account switches name a field of the
 * account, while the other switches read from and write to the preference store of this phone.
 * Rows for link previews, app lock and screenshot blocking appear only where the platform offers
 * them. The app lock goes through `toggleAppLock` instead of a plain store write, and its delay
 * row shows while the lock is on.
 */
import { router } from "expo-router";
import { useState } from "react";
import { forgetCrashReports } from "../foundation/crashReports";
import { t } from "../foundation/i18n";
import { usePrefsStore } from "../foundation/prefs";
import { formatLockDelay, LOCK_DELAYS } from "../locks/appLock";
import { readsOtherSites } from "../platform/canReadPage";
import { deviceLock } from "../platform/deviceLock";
import { screenCapture } from "../platform/screenCapture";
import { ChoiceSheet } from "../ui/ChoiceSheet";
import type { Color } from "../ui/colors";
import { Row } from "../ui/controls/Row";
import { Section } from "../ui/controls/Section";
import { Toggle } from "../ui/controls/Toggle";
import type { IconName } from "../ui/Icon";
import { AccountSwitch } from "./AccountSwitch";
import { toggleAppLock } from "./toggleAppLock";

export function PrivacySection() {
  // The switches take their values from the store and keep no copy, so they follow a change made
  // elsewhere. Each `set` call passes just the field that changes.
  const { linkPreviews, appLock, blockScreenshots, crashReports, set } = usePrefsStore();
  // `toggleAppLock` gets the wanted state, and the switch goes on showing `appLock` from the
  // store. The delay row checks `isOffered` as well as `appLock`, so a stored true does not bring
  // it up on a platform without a device lock.
  return (
    <Section label={t("PRIVACY")}>
      <Row
        icon="shield-checkmark"
        tint="#1FA971"
        label={t("Encryption")}
        description={t("End-to-end encrypted. Your recovery phrase and security codes.")}
        onPress={() => router.navigate("/encryption")}
      />
      <AccountSwitch
        field="sendReadReceipts"
        otherwise={true}
        icon="checkmark-done"
        tint="#4FACFE"
        label={t("Read receipts")}
        description={t(
          "Friends see when you have read their messages; you see theirs only if they share too.",
        )}
      />
      <AccountSwitch
        field="sharesPresence"
        otherwise={false}
        icon="radio-button-on"
        tint="#12A594"
        label={t("Show when I’m online")}
        description={t(
          "Friends who share theirs see when you are in Tolvex and when you last were; you see theirs only while you share yours. Off: nobody sees it.",
        )}
      />
      <AccountSwitch
        field="pushPreviews"
        otherwise={true}
        icon="eye"
        tint="#F7971E"
        label={t("Message previews")}
        description={t("Off shows only “New message” on the lock screen.")}
      />
      {readsOtherSites && (
        <PrefSwitch
          icon="link"
          tint="#5B4BFF"
          label={t("Link previews")}
          description={t(
            "Shows a title and picture for links you send. The website sees your phone's address, not theirs.",
          )}
          value={linkPreviews}
          onChange={(isOn) => set({ linkPreviews: isOn })}
        />
      )}
      {deviceLock.isOffered && (
        <PrefSwitch
          icon="lock-closed"
          tint="#C05BD8"
          label={t("App lock")}
          description={t("Opening the app asks for Face ID, your fingerprint or your passcode.")}
          value={appLock}
          onChange={(isOn) => void toggleAppLock(isOn)}
        />
      )}
      {deviceLock.isOffered && appLock && <LockDelayRow />}
      {screenCapture.isOffered && (
        <PrefSwitch
          icon="scan"
          tint="#EB5757"
          label={t("Block screenshots")}
          description={t(
            "Screenshots and screen recordings of Tolvex come out blank, and the app switcher hides your chats.",
          )}
          value={blockScreenshots}
          onChange={(isOn) => set({ blockScreenshots: isOn })}
        />
      )}
      <PrefSwitch
        icon="bug"
        tint="#8A93AD"
        label={t("Send crash reports")}
        description={t(
          "When Tolvex crashes or hits an error, it tells this server what broke: never your messages or who you talk to.",
        )}
        value={crashReports}
        onChange={(isOn) => {
          // The preference is turned off before the reports are dropped, so by the time of
          // clearing the store already says no. Turning the switch on just stores the choice.
          set({ crashReports: isOn });
          if (!isOn) forgetCrashReports();
        }}
      />
    </Section>
  );
}

/**
 * `value` and `onChange` go to the toggle; the other four fields describe the row around it.
 */
interface PrefSwitchProps {
  icon: IconName;
  tint: Color;
  label: string;
  description: string;
  value: boolean;
  onChange: (value: boolean) => void;
}

/** A choice that holds on this phone alone. */
function PrefSwitch({ value, onChange, ...row }: PrefSwitchProps) {
  // The label is passed twice: as the row's visible text and as the toggle's accessibility label,
  // since the toggle carries no text for a screen reader to announce.
  return (
    <Row {...row} right={<Toggle accessibilityLabel={row.label} value={value} onValueChange={onChange} />} />
  );
}

/**
 * Mounted only while the app lock is on, so turning the lock off also discards the open state of
 * the sheet.
 */
function LockDelayRow() {
  const { lockAfterSeconds, set } = usePrefsStore();
  const [isOpen, setOpen] = useState(false);
  // The row and the choices use the same formatter, so the delay reads the same in both. The raw
  // number from `LOCK_DELAYS` is what gets stored.
  return (
    <>
      <Row
        icon="time"
        tint="#C05BD8"
        label={t("Lock after")}
        description={formatLockDelay(lockAfterSeconds)}
        onPress={() => setOpen(true)}
      />
      <ChoiceSheet
        visible={isOpen}
        title={t("Lock after")}
        choices={LOCK_DELAYS.map((value) => ({ value, label: formatLockDelay(value), icon: "time" }))}
        current={lockAfterSeconds}
        onChange={(value) => set({ lockAfterSeconds: value })}
        onClose={() => setOpen(false)}
      />
    </>
  );
}
