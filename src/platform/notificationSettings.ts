/*
 * Reads what may keep notifications from showing, and opens the system page where a person can
 * change it. One read gathers permission, battery saving, the maker and the blocked channels;
 * openFix picks a page by name, with the app's general settings for other names and for failures.
 */
import { applicationId } from "expo-application";
import { startActivityAsync } from "expo-intent-launcher";
import { Linking, Platform } from "react-native";
import system, { AndroidNotificationSetting, AuthorizationStatus } from "react-native-notify-kit";
import type { NotificationSettings } from "./notificationContract";

export const notificationSettings: NotificationSettings = {
  async read(channelIds) {
    // The channels' answers come last and in the order of the ids, so areOff[index] belongs to
    // channelIds[index]: answers of false and true leave only the second id in channelsOff. One
    // failing call rejects the whole read.
    const [settings, isSavingBattery, { manufacturer }, ...areOff] = await Promise.all([
      system.getNotificationSettings(),
      system.isBatteryOptimizationEnabled(),
      system.getPowerManagerInfo(),
      ...channelIds.map((id) => system.isChannelBlocked(id)),
    ]);
    return {
      manufacturer: (manufacturer ?? "").toLowerCase(),
      notificationsOn: settings.authorizationStatus === AuthorizationStatus.AUTHORIZED,
      channelsOff: channelIds.filter((_, index) => areOff[index]),
      backgroundRestricted: null, // no library reads it
      sdk: Number(Platform.Version),
      ringScreenAllowed: settings.android.fullScreenIntent === AndroidNotificationSetting.ENABLED,
      batteryUnrestricted: !isSavingBattery,
    };
  },

  async openFix({ page, channelId }) {
    // Awaited inside the try, so that a later rejection also leads to the general settings.
    try {
      if (page === "notifications") await system.openNotificationSettings();
      else if (page === "channel") await system.openNotificationSettings(channelId);
      else if (page === "battery") await system.openBatteryOptimizationSettings();
      else if (page === "ring-screen") await openRingScreenPage();
      else await Linking.openSettings();
    } catch {
      await Linking.openSettings(); // makers leave such pages out
    }
  },
};

async function openRingScreenPage() {
  const page = "android.settings.MANAGE_APP_USE_FULL_SCREEN_INTENT";
  await startActivityAsync(page, { data: `package:${applicationId}` });
}
