/*
 * Sends each change through one shared runner, counts those still open for isBusy, and turns a
 * failure into a message and a false result. Callers of run therefore get an answer rather than a
 * rejection, and save builds on run to store the chat that a request returns.
 */
import { useState } from "react";
import { errorMessage } from "../foundation/errorMessage";
import { t } from "../foundation/i18n";
import { inOrder } from "../foundation/inOrder";
import { storeChat } from "../sync/storeChat";
import { tell } from "../ui/ask";
import { toast } from "../ui/toast";
import type { InfoPage } from "./infoPage";

export function useChanges(meId: string): Pick<InfoPage, "isBusy" | "run" | "save"> {
  const [openCount, setOpenCount] = useState(0);
  // React calls inOrder once and keeps what it returns, so each later draw uses the same runner.
  const [changeInOrder] = useState(inOrder);

  const run: InfoPage["run"] = async (change) => {
    // A count, not a flag: when one of two open changes ends, 1 remains and isBusy stays true.
    setOpenCount((count) => count + 1);
    try {
      await changeInOrder(change);
      return true;
    } catch (error) {
      void tell(t("Something went wrong"), errorMessage(error));
      return false;
    } finally {
      setOpenCount((count) => count - 1);
    }
  };

  const save: InfoPage["save"] = (request, done) =>
    run(async () => {
      storeChat(await request(), meId);
      if (done) toast(done, "success");
    });

  return { isBusy: openCount > 0, run, save };
}
