/*
 * Shows the invite link of a group in a bottom sheet and lets it be created, shared, copied, reset
 * and turned off. The token from useInviteLink decides what is seen: undefined shows a spinner,
 * null offers to create a link, and a string shows the link itself. Each change goes through the
 * hook's change function, with true for a new link and false for none. The views keep no token of
 * their own and follow whatever the hook returns next.
 */
import { setStringAsync } from "expo-clipboard";
import { useState } from "react";
import { ScrollView, StyleSheet, View } from "react-native";
import { t } from "../foundation/i18n";
import { groupInviteUrl } from "../links/deepLinks";
import { confirm } from "../ui/ask";
import { Button } from "../ui/Button";
import { Icon } from "../ui/Icon";
import { QR_SIZE, SecurityQr } from "../ui/SecurityQr";
import { BottomSheet, SheetRow, SheetScroll } from "../ui/Sheet";
import { Spinner } from "../ui/Spinner";
import { shareText } from "../ui/shareText";
import { ThemedText } from "../ui/Text";
import { Spacing, useTheme } from "../ui/theme";
import { toast } from "../ui/toast";
import { type InviteLink, useInviteLink } from "./useInviteLink";

interface InviteLinkSheetProps {
  /** A group whose members I may add to. */
  conversationId: string;
  visible: boolean;
  onClose: () => void;
}

export function InviteLinkSheet({ conversationId, visible, onClose }: InviteLinkSheetProps) {
  // The hook runs even while the sheet is hidden, which is why it is told about visible. It is
  // also given onClose, so it can close the sheet itself.
  const link = useInviteLink(conversationId, visible, onClose);
  return (
    <BottomSheet ownScroll visible={visible} title={t("Invite via link")} onClose={onClose}>
      <SheetScroll>
        <ScrollView>
          {link.token === undefined && (
            <View style={styles.loading}>
              <Spinner />
            </View>
          )}
          {link.token === null && <NoLink {...link} />}
          {link.token && <Link key={link.token} {...link} token={link.token} />}
        </ScrollView>
      </SheetScroll>
    </BottomSheet>
  );
}

/**
 * Drawn only when the token is null, that is when the group is known to have no link. While this
 * is still unknown the token is undefined and the spinner stands here instead.
 */
function NoLink({ isBusy, change }: InviteLink) {
  return (
    <View style={styles.content}>
      <ThemedText secondary>
        {t(
          "Anyone on Tolvex with the link can join this group, and everyone in it sees who joined. You can reset or turn off the link at any time.",
        )}
      </ThemedText>
      <Button icon="link" title={t("Create link")} loading={isBusy} onPress={() => void change(true)} />
    </View>
  );
}

/**
 * The intersection narrows token to a string, which the URL needs. The parent passes token once
 * more after spreading the hook's result, so that the narrowed value satisfies this type.
 */
function Link({ token, isBusy, change }: InviteLink & { token: string }) {
  const theme = useTheme();
  // The parent uses the token as key, so a reset mounts this component anew and the flag is false
  // again. Without that key the checkmark would go on claiming that the new link had been copied.
  const [isCopied, setCopied] = useState(false);
  const url = groupInviteUrl(token);

  // The checkmark and the toast wait for the clipboard, so neither appears when writing to it
  // fails.
  const copy = async () => {
    await setStringAsync(url);
    setCopied(true); // seen at once: the toast lies behind the sheet
    toast(t("Link copied"));
  };
  // Makes the same call as creating a link: change(true) puts a new token in place of the old one.
  // It asks first, because links already shared stop working.
  const reset = async () => {
    const isSure = await confirm({
      title: t("Reset the group link?"),
      message: t("The link you shared stops working. People who joined with it stay."),
      action: t("Reset link"),
      destructive: true,
    });
    if (isSure) await change(true);
  };
  // Differs from a reset in passing false, after which no link is left. A dismissed question
  // leaves everything as it was.
  const turnOff = async () => {
    const isSure = await confirm({
      title: t("Turn off the group link?"),
      message: t("Nobody can join with it any more. People who joined with it stay."),
      action: t("Turn off"),
      destructive: true,
    });
    if (isSure) await change(false);
  };
  return (
    <>
      <View style={styles.content}>
        <SecurityQr value={url} label={t("QR code of the group link")} />
        <ThemedText type="small" secondary selectable style={styles.link}>
          {url}
        </ThemedText>
        <Button
          icon="share-outline"
          title={t("Share link")}
          disabled={isBusy}
          onPress={() => void shareText(url)}
        />
        <Button
          variant="secondary"
          icon={isCopied ? "checkmark" : "copy-outline"}
          title={t("Copy link")}
          disabled={isBusy}
          onPress={copy}
        />
      </View>
      <SheetRow
        icon={<Icon name="refresh" size={22} color={theme.textSecondary} />}
        label={t("Reset link")}
        disabled={isBusy}
        onPress={reset}
      />
      <SheetRow
        icon={<Icon name="close-circle-outline" size={22} color={theme.danger} />}
        label={t("Turn off link")}
        destructive
        disabled={isBusy}
        onPress={turnOff}
      />
    </>
  );
}

/**
 * The spinner's box is as high as the QR code that may replace it, so the sheet jumps less once
 * the token arrives.
 */
const styles = StyleSheet.create({
  loading: { height: QR_SIZE, justifyContent: "center" },
  content: { gap: Spacing.three, paddingBottom: Spacing.three, paddingHorizontal: Spacing.four },
  link: { textAlign: "center" },
});
