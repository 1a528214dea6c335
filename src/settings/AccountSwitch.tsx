import { useRef, useState } from "react";
import { useAuthStore } from "../auth/authStore";
import { updateMe } from "../auth/updateMe";
import { errorMessage } from "../foundation/errorMessage";
import { t } from "../foundation/i18n";
import type { Me, UpdateMeRequest } from "../model/account";
import { tell } from "../ui/ask";
import type { Color } from "../ui/colors";
import { Row } from "../ui/controls/Row";
import { Toggle } from "../ui/controls/Toggle";
import type { IconName } from "../ui/Icon";

type Settings = Pick<Me, keyof UpdateMeRequest>;

interface AccountSwitchProps {
  field: {
    [Field in keyof Settings]-?: NonNullable<Settings[Field]> extends boolean ? Field : never;
  }[keyof Settings];
  /** For a service that doesn't know the field. */
  otherwise: boolean;
  icon: IconName;
  tint: Color;
  label: string;
  description: string;
}

/** A choice that belongs to the account, so that it holds on all devices. */
export function AccountSwitch({ field, otherwise, icon, tint, label, description }: AccountSwitchProps) {
  const stored = useAuthStore(({ me }) => me?.[field]) ?? otherwise;
  const { wanted, choose } = useChoice((value) => updateMe({ [field]: value }));
  return (
    <Row
      {...{ icon, tint, label, description }}
      right={
        <Toggle
          accessibilityLabel={label}
          value={wanted ?? stored}
          onValueChange={(value) => void choose(value)}
        />
      }
    />
  );
}

/** Shows the last choice until the service has answered it: answers to earlier ones say something else. */
function useChoice(save: (value: boolean) => Promise<void>) {
  const [wanted, setWanted] = useState<boolean | null>(null);
  const count = useRef(0);
  const choose = async (value: boolean) => {
    const number = ++count.current;
    setWanted(value);
    try {
      await save(value);
    } catch (error) {
      void tell(t("Could not save"), errorMessage(error));
    } finally {
      if (number === count.current) setWanted(null);
    }
  };
  return { wanted, choose };
}
