import { useRef, useState } from "react";
import { errorMessage } from "../foundation/errorMessage";
import { t } from "../foundation/i18n";
import { storeChat } from "../sync/storeChat";
import { tell } from "../ui/ask";
import { toast } from "../ui/toast";
import type { InfoPage } from "./infoPage";

export function useChanges(meId: string): Pick<InfoPage, "isBusy" | "run" | "save"> {
  const [openCount, setOpenCount] = useState(0);
  const last = useRef<Promise<void>>(Promise.resolve());

  const run: InfoPage["run"] = (change) => {
    setOpenCount((count) => count + 1);
    last.current = last.current
      .then(async () => void (await change()))
      .catch((error) => void tell(t("Something went wrong"), errorMessage(error)))
      .finally(() => setOpenCount((count) => count - 1));
    return last.current;
  };

  const save: InfoPage["save"] = (request, done) =>
    run(async () => {
      storeChat(await request(), meId);
      if (done) toast(done, "success");
    });

  return { isBusy: openCount > 0, run, save };
}
