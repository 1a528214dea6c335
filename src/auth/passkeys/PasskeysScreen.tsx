/*
 * Shows the account's passkeys and lets the user add or remove them. One hook holds the list and
 * whether the server offers passkeys, and the screen chooses what to draw from both. The list is
 * loaded on mount and again after one was added, whereas a removal just takes the entry out of the
 * list held here.
 */
import { useCallback, useEffect, useState } from "react";
import { StyleSheet, View } from "react-native";
import { ApiError } from "../../foundation/api";
import { api } from "../../foundation/endpoints";
import { errorMessage } from "../../foundation/errorMessage";
import { t } from "../../foundation/i18n";
import { ourAnswer } from "../../foundation/ourAnswer";
import type { PasskeyView } from "../../model/account";
import { confirm } from "../../ui/ask";
import { Card } from "../../ui/controls/Card";
import { Divider } from "../../ui/controls/Divider";
import { Icon } from "../../ui/Icon";
import { Screen } from "../../ui/Screen";
import { Spinner } from "../../ui/Spinner";
import { ThemedText } from "../../ui/Text";
import { Spacing, useTheme } from "../../ui/theme";
import { toast } from "../../ui/toast";
import { AddPasskey } from "./AddPasskey";
import { PasskeyRow } from "./PasskeyRow";
import { devicePasskeys } from "./passkeys";

/** Null while they load. */
type Passkeys = PasskeyView[] | null;

/**
 * Two separate conditions shape the lower half. Without an offer from the server, neither list nor
 * form appears; on a device that cannot make passkeys only the form gives way to a hint, so
 * existing ones can still be removed there.
 */
export function PasskeysScreen() {
  const theme = useTheme();
  const { passkeys, isOffered, load, remove } = usePasskeys();
  return (
    <Screen scroll header>
      <Card style={styles.intro}>
        <Icon name="finger-print" size={44} color={theme.accent} />
        <ThemedText style={styles.centered}>
          {t(
            "Sign in with Face ID, a fingerprint or your computer’s lock instead of your password. A passkey can’t be guessed, leaked or typed into a fake site.",
          )}
        </ThemedText>
        <ThemedText type="small" secondary style={styles.centered}>
          {t(
            "On a new phone, your messages still open with your recovery phrase or another of your devices.",
          )}
        </ThemedText>
      </Card>

      {isOffered ? (
        <>
          <View style={styles.section}>
            <ThemedText type="caption" secondary accessibilityRole="header">
              {t("YOUR PASSKEYS")}
            </ThemedText>
            <Card padded={false}>
              <PasskeyList passkeys={passkeys} onRemove={remove} />
            </Card>
          </View>
          {devicePasskeys() ? (
            <AddPasskey isReady={passkeys !== null} onAdded={load} />
          ) : (
            <ThemedText type="small" secondary>
              {t("This device can’t make passkeys. Add one from your phone or another browser.")}
            </ThemedText>
          )}
        </>
      ) : (
        <ThemedText secondary style={styles.centered}>
          {t("This server does not offer passkeys yet.")}
        </ThemedText>
      )}
    </Screen>
  );
}

interface PasskeyListProps {
  passkeys: Passkeys;
  onRemove: (passkey: PasskeyView) => void;
}

/**
 * Null and empty must stay apart: null shows the spinner, and an empty list says that there are
 * none.
 */
function PasskeyList({ passkeys, onRemove }: PasskeyListProps) {
  if (!passkeys) return <Spinner style={styles.only} />;
  if (passkeys.length === 0) {
    return (
      <ThemedText secondary style={styles.only}>
        {t("No passkeys yet.")}
      </ThemedText>
    );
  }
  // The divider belongs to the row below it, so none comes before the first or after the last.
  return passkeys.map((passkey, index) => (
    <View key={passkey.id}>
      {index > 0 && <Divider inset={Spacing.three} />}
      <PasskeyRow passkey={passkey} onRemove={() => onRemove(passkey)} />
    </View>
  ));
}

function usePasskeys() {
  const [passkeys, setPasskeys] = useState<Passkeys>(null);
  // Starts out true, so that the list's spinner shows until the first answer is in.
  const [isOffered, setOffered] = useState(true);

  // The empty dependency list keeps this function the same between renders. The effect below
  // depends on it, and a new one each time would start another load after each render.
  const load = useCallback(async () => {
    try {
      setPasskeys(ourAnswer(await api.passkeys.list(), "passkeys").passkeys);
    } catch (error) {
      // Ends the loading after a failure as well; left at null, the spinner would go on and the
      // add button would stay disabled.
      setPasskeys([]);
      // Status 503 is read as a server without passkeys and changes the screen instead of raising
      // a toast. Nothing sets the flag back, so it holds until the screen is mounted anew.
      if (error instanceof ApiError && error.status === 503) setOffered(false);
      else toast(errorMessage(error), "error");
    }
  }, []);
  // An effect may return only a cleanup function, so void drops the promise; load deals with its
  // own errors.
  useEffect(() => void load(), [load]);

  // The entry leaves the list only after the service has answered, so a failed request keeps it on
  // screen.
  const remove = async ({ id, name }: PasskeyView) => {
    const isSure = await confirm({
      title: t("Remove this passkey?"),
      message: t("It no longer signs in to Tolvex. You can also delete it from the passwords on {name}.", {
        name,
      }),
      action: t("Remove"),
      destructive: true,
    });
    if (!isSure) return;
    try {
      await api.passkeys.remove(id);
      // Filters the list as it is by now, not as it was at the press, since the dialog and the
      // request take time in which it may have been reloaded.
      setPasskeys((shown) => (shown ?? []).filter((passkey) => passkey.id !== id));
      toast(t("Passkey removed"));
    } catch (error) {
      toast(errorMessage(error), "error");
    }
  };

  return { passkeys, isOffered, load, remove };
}

const styles = StyleSheet.create({
  intro: { alignItems: "center", gap: Spacing.three, padding: Spacing.four },
  centered: { textAlign: "center" },
  section: { gap: Spacing.two },
  only: { padding: Spacing.three },
});
