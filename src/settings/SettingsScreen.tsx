/*
 * Lays out the settings tab by stacking the cards and sections in a fixed order, ending with
 * details of this device and the sign-out button. The sections take no props from here and fetch
 * their own data. The screen's one piece of state tells whether signing out is under way.
 */
import { useState } from "react";
import { StyleSheet, View } from "react-native";
import { getDeviceInfo } from "../auth/deviceInfo";
import { t } from "../foundation/i18n";
import { APP_ENV, apiUrl } from "../foundation/serverAddress";
import { Button } from "../ui/Button";
import { Row } from "../ui/controls/Row";
import { Section } from "../ui/controls/Section";
import { Screen } from "../ui/Screen";
import { ThemedText } from "../ui/Text";
import { AccountSection } from "./AccountSection";
import { AppearanceCard } from "./AppearanceCard";
import { ChatsSection } from "./ChatsSection";
import { confirmLogout } from "./confirmLogout";
import { DisplayNameField } from "./DisplayNameField";
import { InviteCard } from "./InviteCard";
import { LanguageCard } from "./LanguageCard";
import { LiveLocationSection } from "./LiveLocationSection";
import { NotificationSwitches } from "./NotificationSwitches";
import { PrivacySection } from "./PrivacySection";
import { ProfileCard } from "./ProfileCard";
import { QuickReactionsCard } from "./QuickReactionsCard";
import { SafetySection } from "./SafetySection";

export function SettingsScreen() {
  const { name, appVersion } = getDeviceInfo();
  // `confirmLogout` receives the setter and so controls the button's loading look; this screen
  // does not set the value itself.
  const [isLeaving, setLeaving] = useState(false);
  // The device label joins three parts: a device named "Phone" with version 1.2.0 reads "Phone ·
  // v1.2.0 · " followed by `APP_ENV`.
  return (
    <Screen scroll tab>
      <ThemedText type="display" accessibilityRole="header">
        {t("Settings")}
      </ThemedText>
      <ProfileCard />
      <DisplayNameField />
      <InviteCard />
      <ChatsSection />
      <QuickReactionsCard />
      <AppearanceCard />
      <LanguageCard />
      <LiveLocationSection />
      <NotificationSwitches />
      <PrivacySection />
      <SafetySection />
      <AccountSection />
      <Section label={t("THIS DEVICE")}>
        <Row
          icon="phone-portrait-outline"
          tint="#8A93AD"
          label={[name, `v${appVersion}`, APP_ENV].join(" · ")}
          description={apiUrl()}
        />
      </Section>
      <View style={styles.gap} />
      <Button
        title={t("Sign out")}
        variant="danger"
        icon="log-out-outline"
        loading={isLeaving}
        onPress={() => confirmLogout(setLeaving)}
      />
    </Screen>
  );
}

/**
 * The empty view takes up spare height, if there is any, and so pushes the sign-out button towards
 * the bottom.
 */
const styles = StyleSheet.create({ gap: { flexGrow: 1 } });
