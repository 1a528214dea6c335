import { useLocalSearchParams } from "expo-router";
import { StyleSheet, View } from "react-native";
import { useAuthStore } from "../auth/authStore";
import { useDbQuery } from "../db/liveQuery";
import { getUser } from "../db/peopleQueries";
import { t } from "../foundation/i18n";
import { QrScanner } from "../ui/QrScanner";
import { Screen } from "../ui/Screen";
import { ThemedText } from "../ui/Text";
import { Spacing } from "../ui/theme";
import { CodeActions } from "./CodeActions";
import { CodeCard } from "./CodeCard";
import { ChangeNotice, ScanNotice } from "./CodeNotices";
import { CodePair } from "./CodePair";
import { useSecurityCode } from "./useSecurityCode";
import { useVerification } from "./useVerification";

export function SecurityCodeScreen() {
  const { userId } = useLocalSearchParams<{ userId: string }>();
  return <SecurityCode key={userId} userId={userId} />;
}

/** Lets two people make sure that nobody sits between them. */
function SecurityCode({ userId }: { userId: string }) {
  const me = useAuthStore((auth) => auth.me);
  const contact = useDbQuery((db) => getUser(db, userId), [userId], ["users"]);
  const name = contact?.displayName.split(" ", 1)[0] ?? t("them");
  const { identity, hasChangedSinceVerified, hasLookedUp, code } = useSecurityCode(userId);
  const { problem, isScanning, startScan, stopScan, onScanned, confirm } = useVerification({
    userId,
    name,
    code,
  });
  const isVerified = Boolean(identity?.verifiedAt);

  return (
    <Screen scroll header>
      <CodePair me={me} contact={contact} isVerified={isVerified} />
      <View style={styles.words}>
        <ThemedText type="title" accessibilityRole="header" style={styles.centered}>
          {isVerified ? t("You verified {name}", { name }) : t("Your code with {name}", { name })}
        </ThemedText>
        <ThemedText secondary style={styles.centered}>
          {identity
            ? t(
                "Scan the QR code on {name}'s phone when you're together, or compare the numbers on a call. If they match, your messages reach {name} with no one in between.",
                { name },
              )
            : hasLookedUp
              ? t("No code yet: it appears once {name} has turned on encryption and you share a chat.", {
                  name,
                })
              : t("Looking up their keys…")}
        </ThemedText>
      </View>
      {identity && <CodeCard code={me && code?.value} ids={[me?.id ?? "", userId]} name={name} />}
      {problem && <ScanNotice problem={problem} name={name} />}
      {identity && (
        <ChangeNotice
          changedAt={identity.changedAt}
          hasChangedSinceVerified={hasChangedSinceVerified}
          name={name}
        />
      )}
      {identity && code && (
        <CodeActions
          userId={userId}
          verifiedAt={identity.verifiedAt}
          hasChangedSinceVerified={hasChangedSinceVerified}
          onScan={startScan}
          onConfirm={confirm}
        />
      )}
      <QrScanner
        visible={isScanning}
        title={t("Scan {name}'s code", { name })}
        hint={t(
          "On {name}'s phone, open your profile and tap Security code. Hold the QR code inside the frame.",
          { name },
        )}
        onScanned={onScanned}
        onClose={stopScan}
      />
    </Screen>
  );
}

const styles = StyleSheet.create({
  words: { gap: Spacing.two },
  centered: { textAlign: "center" },
});
