/*
 * Lists the accounts that are signed in on this phone and starts switching, adding and removing.
 * One `busy` flag covers the whole screen: while it is set, the buttons are blocked and the screen
 * cannot be left. Each change goes through `run`, which sets the flag and clears it only after a
 * failure. The list is read at each focus and once more after a removal.
 */
import { useFocusEffect, usePreventRemove } from "expo-router/react-navigation";
import { useCallback, useState } from "react";
import { StyleSheet, View } from "react-native";
import { errorMessage } from "../../foundation/errorMessage";
import { t } from "../../foundation/i18n";
import { Button } from "../../ui/Button";
import { Card } from "../../ui/controls/Card";
import { Divider } from "../../ui/controls/Divider";
import { Screen } from "../../ui/Screen";
import { Spinner } from "../../ui/Spinner";
import { ThemedText } from "../../ui/Text";
import { Spacing } from "../../ui/theme";
import { toast } from "../../ui/toast";
import { AccountRow } from "./AccountRow";
import { confirmRemoval } from "./confirmRemoval";
import { addAccount, canAddAccount, type PhoneAccount, phoneAccounts, removeAccount } from "./phoneAccounts";
import { switchAccount } from "./switchAccount";

export function AccountsScreen() {
  const { accounts, load } = usePhoneAccounts();
  const [busy, setBusy] = useState(false);
  // An empty main slot gets no row but stays in `accounts`, since `canAddAccount` counts it as
  // room. Before the first read this is an empty list, and the spinner shows instead.
  const signedIn = accounts?.filter(({ me }) => me) ?? [];
  // The restart can be seconds away, and would interrupt whatever somebody began elsewhere.
  usePreventRemove(busy, () => {});

  /** Stays busy after a success: changing accounts ends in a restart of the app. */
  const run = async (change: () => Promise<void>) => {
    setBusy(true);
    try {
      await change();
    } catch (error) {
      toast(errorMessage(error), "error");
      // After a failure no restart is coming, so the screen has to be usable again.
      setBusy(false);
    }
  };

  const remove = async (account: PhoneAccount) => {
    // Asked before `run`, so that a cancelled removal never sets the flag.
    if (!(await confirmRemoval(account))) return;
    await run(async () => {
      await removeAccount(account.slot);
      // A removal does not restart the app, so nothing else would free the screen after a success.
      // Should `load` then fail, `run` still reports it.
      setBusy(false);
      await load();
    });
  };

  return (
    <Screen scroll header>
      <Card padded={false}>
        {!accounts && <Spinner style={styles.loading} />}
        {signedIn.map((account, index) => (
          <View key={account.slot}>
            {index > 0 && <Divider inset={Spacing.three} />}
            <AccountRow
              account={account}
              busy={busy}
              onSwitch={() => run(() => switchAccount(account.slot))}
              onRemove={() => remove(account)}
            />
          </View>
        ))}
      </Card>
      {accounts && canAddAccount(accounts) && (
        <Button
          title={t("Add account")}
          icon="person-add-outline"
          loading={busy}
          onPress={() => run(addAccount)}
        />
      )}
      <ThemedText type="small" secondary>
        {t(
          "Notifications for the accounts not in use only say which account they are for, and calls ring on the account in use. Each account keeps its own chats and keys on this phone.",
        )}
      </ThemedText>
    </Screen>
  );
}

/** Null until first read; read anew at each visit. */
function usePhoneAccounts() {
  const [accounts, setAccounts] = useState<PhoneAccount[] | null>(null);
  // The empty dependency list keeps this function the same across renders; a new one each time
  // would make the focus effect run again after each read, without end.
  const load = useCallback(async () => setAccounts(await phoneAccounts()), []);
  useFocusEffect(
    useCallback(() => {
      void load();
    }, [load]),
  );
  return { accounts, load };
}

const styles = StyleSheet.create({ loading: { padding: Spacing.four } });
