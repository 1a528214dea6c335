import { useState } from "react";
import { ApiError } from "../../foundation/api";
import { api } from "../../foundation/endpoints";
import { errorMessage } from "../../foundation/errorMessage";
import { t } from "../../foundation/i18n";
import { tell } from "../../ui/ask";
import { toast } from "../../ui/toast";
import { registerForPush } from "../registration";

/** Has the service push something to this phone. */
export function useTestPush() {
  const [isTesting, setTesting] = useState(false);
  const test = async () => {
    setTesting(true);
    try {
      await sendTestPush();
      toast(t("Lock your phone or leave Tolvex: a test notification arrives in 5 seconds"), "success");
    } catch (error) {
      const text = isUnregistered(error)
        ? t("This phone is not registered for notifications yet. Turn notifications on, then try again.")
        : errorMessage(error);
      void tell(t("Could not send a test"), text);
    } finally {
      setTesting(false);
    }
  };
  return { isTesting, test };
}

async function sendTestPush() {
  try {
    await api.me.testPush();
  } catch (error) {
    if (!isUnregistered(error) || !(await registerForPush())) throw error;
    await api.me.testPush();
  }
}

function isUnregistered(error: unknown): boolean {
  return error instanceof ApiError && error.status === 409;
}
