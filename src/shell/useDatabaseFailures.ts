import { useEffect, useState } from "react";
import { onDatabaseFailure } from "../db/connection";
import type { DatabaseError } from "../db/DatabaseError";
import { t } from "../foundation/i18n";
import { toast } from "../ui/toast";

/**
 * Tells the person when the database fails while the app runs: most of what writes to it can't. A damaged one takes
 * the app's place, as the error boundary's page, since nothing new could be stored any more.
 */
export function useDatabaseFailures(isDatabaseOpen: boolean) {
  const [damage, setDamage] = useState<DatabaseError | null>(null);
  useEffect(() => {
    if (!isDatabaseOpen) return;
    return onDatabaseFailure((error) => {
      if (error.failure === "full") toast(t("Your phone's storage is full"), "error");
      // Later: the query may have failed while another component was being drawn.
      if (error.failure === "damaged") setTimeout(() => setDamage(error));
    });
  }, [isDatabaseOpen]);
  if (damage) throw damage;
}
