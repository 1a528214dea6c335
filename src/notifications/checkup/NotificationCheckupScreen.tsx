/*
 * Shows the phone check as one summing-up sentence over a card of rows, with a button for a test
 * notification below. The checks from the hook drive both sentence and card: null means there is
 * no result yet, while an empty list is a result that tells nothing, so the two must stay apart.
 */
import { Redirect } from "expo-router";
import { Fragment } from "react";
import { StyleSheet, View } from "react-native";
import { t, tn } from "../../foundation/i18n";
import { notificationSettings } from "../../platform/notificationSettings";
import { Button } from "../../ui/Button";
import { Card } from "../../ui/controls/Card";
import { Divider } from "../../ui/controls/Divider";
import { Skeleton } from "../../ui/controls/Skeleton";
import { Screen } from "../../ui/Screen";
import { ThemedText } from "../../ui/Text";
import { Spacing } from "../../ui/theme";
import { type CheckItem, isWholeCheckup, problemsIn } from "./androidChecks";
import { CHECK_TEXT_START, CheckRow } from "./CheckRow";
import { useCheckup } from "./useCheckup";
import { useTestPush } from "./useTestPush";

/**
 * Decided outside Checkup, so that its hooks don't run where the settings cannot be read.
 */
export function NotificationCheckupScreen() {
  // A browser's only switch stands in the settings.
  return notificationSettings.read ? <Checkup /> : <Redirect href="/settings" />;
}

/**
 * The card has three cases. With null, the length is undefined, which is not 0, so the card stays
 * and ?? fills in the placeholder. An empty list drops the card, and a filled one gives rows with
 * a divider before each but the first.
 */
function Checkup() {
  const { checks } = useCheckup();
  const { isTesting, test } = useTestPush();
  return (
    <Screen scroll header>
      <ThemedText accessibilityLiveRegion="polite">{leadOf(checks)}</ThemedText>
      {checks?.length !== 0 && (
        <Card padded={false}>
          {checks?.map((item, index) => (
            <Fragment key={item.id}>
              {index > 0 && <Divider inset={CHECK_TEXT_START} />}
              <CheckRow {...item} />
            </Fragment>
          )) ?? <Placeholder />}
        </Card>
      )}
      <Button
        title={t("Send a test notification")}
        icon="notifications-outline"
        variant="secondary"
        loading={isTesting}
        onPress={() => void test()}
      />
      <ThemedText type="small" secondary>
        {t(
          "It arrives a few seconds later, so you can lock the phone first and see it come in as a message would.",
        )}
      </ThemedText>
    </Screen>
  );
}

/**
 * The order counts: a problem found outweighs an incomplete check, and the good news is left for
 * last. Failed advice doesn't stand in its way.
 */
function leadOf(checks: CheckItem[] | null): string {
  if (!checks) return t("Checking this phone…");
  const problems = problemsIn(checks);
  if (problems > 0) {
    return tn(
      problems,
      "One thing keeps messages or calls from reaching you while Tolvex is closed.",
      "{count} things keep messages or calls from reaching you while Tolvex is closed.",
    );
  }
  // An empty list ends here too, as it has no background check in it.
  if (!isWholeCheckup(checks))
    return t("This phone does not tell whether messages and calls reach it. Send a test.");
  return t("Messages and calls reach this phone, even while Tolvex is closed.");
}

/**
 * Takes the icon size, padding and gap of a CheckRow, so that little moves when the rows replace
 * it. These are set here separately and have to follow changes there.
 */
function Placeholder() {
  return (
    <View style={styles.placeholder}>
      <Skeleton width={24} height={24} radius={12} />
      <View style={styles.lines}>
        <Skeleton width="60%" height={16} />
        <Skeleton width="85%" height={12} />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  placeholder: { flexDirection: "row", gap: Spacing.three, padding: Spacing.three },
  lines: { flex: 1, gap: Spacing.two },
});
