/*
 * Draws one signed-in device with its icon, name, app version and activity, and a placeholder of
 * the same shape for the time of loading. The texts come from the device and the passed time, and
 * a press on the button is handed to the parent, which asks, signs out and sets the busy flag.
 */
import { StyleSheet, View } from "react-native";
import { t } from "../../foundation/i18n";
import type { Device } from "../../model/account";
import { Button } from "../../ui/Button";
import { Skeleton } from "../../ui/controls/Skeleton";
import { Icon, type IconName } from "../../ui/Icon";
import { ThemedText } from "../../ui/Text";
import { Radius, Spacing, useTheme } from "../../ui/theme";
import { lastActiveLabel, platformName, signedInLabel } from "./deviceLabels";

interface DeviceRowProps {
  device: Device;
  /**
   * Passed in, so that the rows of one list count from the same moment.
   */
  now: number;
  /** It is being signed out. */
  busy: boolean;
  onSignOut: () => void;
}

/**
 * Shared by the real tile and its skeleton, so the two have the same size.
 */
const TILE = 32;

/**
 * The record type demands an icon for each known platform. A value outside the type falls back to
 * the Android icon in the row, just as platformName falls back to "Android".
 */
const ICONS: Record<Device["platform"], IconName> = {
  web: "desktop-outline",
  ios: "logo-apple",
  android: "logo-android",
};

/**
 * The row of the current device has a pill in place of the sign-out button, so this screen can't
 * end its own session.
 */
export function DeviceRow({ device, now, busy, onSignOut }: DeviceRowProps) {
  const theme = useTheme();
  const { name, current } = device;
  const version = `${platformName(device.platform)} · Tolvex ${device.appVersion}`;
  const activity = `${lastActiveLabel(device, now)} · ${signedInLabel(device.createdAt, now)}`;
  const isBrowser = device.platform === "web";
  const here = isBrowser ? t("This device") : t("This phone");
  // The comma is joined on here for a browser, while the phrase for a phone carries it inside the
  // translated text.
  const spokenHere = isBrowser ? `, ${here}` : t(", this phone");
  // Read out as one piece for the whole left part, which would otherwise be several separate
  // texts. For the current phone named "Ana" it starts with "Ana, this phone." and goes on with
  // version and activity.
  const label = `${name}${current ? spokenHere : ""}. ${version}. ${activity}`;
  return (
    <View style={styles.row}>
      <View accessible role="img" accessibilityLabel={label} style={styles.device}>
        <View style={[styles.tile, { backgroundColor: current ? theme.accent : "#4FACFE" }]}>
          <Icon name={ICONS[device.platform] ?? ICONS.android} size={18} color="#FFFFFF" />
        </View>
        <View style={styles.words}>
          <View style={styles.nameLine}>
            <ThemedText type="bodyStrong" numberOfLines={1} style={styles.name}>
              {name}
            </ThemedText>
            {current && (
              <ThemedText
                type="caption"
                style={[styles.pill, { color: theme.accent, backgroundColor: theme.accentSoft }]}
              >
                {here}
              </ThemedText>
            )}
          </View>
          <ThemedText type="small" secondary>
            {version}
          </ThemedText>
          <ThemedText type="small" secondary>
            {activity}
          </ThemedText>
        </View>
      </View>
      {!current && (
        <Button
          title={t("Sign out")}
          variant="secondary"
          labelColor={theme.danger}
          loading={busy}
          accessibilityLabel={t("Sign out {name}", { name })}
          onPress={onSignOut}
          style={[styles.signOut, { backgroundColor: theme.surfaceRaised }]}
        />
      )}
    </View>
  );
}

/**
 * Uses the row style and tile size of DeviceRow, so the tile stays in place when the list arrives.
 */
export function LoadingRow() {
  return (
    <View style={styles.row}>
      <Skeleton width={TILE} height={TILE} radius={Radius.sm} />
      <View style={styles.loadingLines}>
        <Skeleton width="55%" height={16} />
        <Skeleton width="80%" height={12} />
      </View>
    </View>
  );
}

/**
 * The name may shrink and is cut to one line, which leaves room for the pill beside a long name.
 * The pill hides its overflow so that the background of the text follows the round corners.
 */
const styles = StyleSheet.create({
  row: { alignItems: "center", flexDirection: "row", gap: Spacing.three, padding: Spacing.three },
  device: { flex: 1, flexDirection: "row", gap: Spacing.three },
  tile: {
    alignItems: "center",
    borderRadius: Radius.sm,
    height: TILE,
    justifyContent: "center",
    width: TILE,
  },
  words: { flex: 1, gap: Spacing.half },
  nameLine: { alignItems: "center", flexDirection: "row", gap: Spacing.two },
  name: { flexShrink: 1 },
  pill: { borderRadius: Radius.pill, overflow: "hidden", paddingHorizontal: Spacing.two, paddingVertical: 2 },
  signOut: { minHeight: 40, paddingHorizontal: Spacing.three },
  loadingLines: { flex: 1, gap: Spacing.two },
});
