import { useState } from "react";
import type { StyleProp, ViewStyle } from "react-native";
import { t } from "../foundation/i18n";
import { Button } from "./Button";
import { shareText } from "./shareText";

interface ShareButtonProps {
  title: string;
  /** What is handed on. */
  message: string;
  disabled?: boolean;
  style?: StyleProp<ViewStyle>;
}

/** Where the system has no share sheet the message is copied, and the button says so: a sheet would hide the toast. */
export function ShareButton({ title, message, disabled, style }: ShareButtonProps) {
  const [copied, setCopied] = useState<string | null>(null);
  const isCopied = copied === message;
  const share = async () => {
    if (await shareText(message)) setCopied(message);
  };
  return (
    <Button
      title={isCopied ? t("Copied") : title}
      icon={isCopied ? "checkmark" : "share-outline"}
      disabled={disabled}
      onPress={share}
      style={style}
    />
  );
}
