import { resetDatabase, retryDatabase } from "../db/connection";
import { DatabaseError } from "../db/DatabaseError";
import { t } from "../foundation/i18n";
import { AskHost } from "../ui/AskHost";
import { confirm } from "../ui/ask";
import { Button } from "../ui/Button";
import { ProblemPage } from "./ProblemPage";

interface DatabaseProblemProps {
  problem: Error;
  /** With what came of a try to open it, null when it is open. */
  onTried: (problem: Error | null) => void;
}

/** Without its database the app can show nothing else. */
export function DatabaseProblem({ problem, onTried }: DatabaseProblemProps) {
  const failure = problem instanceof DatabaseError ? problem.failure : "other";

  async function reset() {
    const isSure = await confirm({
      title: t("Reset local data?"),
      message: t(
        "Chats download again from the server, and your stars and deletes from your encrypted backup.",
      ),
      action: t("Reset"),
      destructive: true,
    });
    if (isSure) onTried(resetDatabase());
  }

  return (
    <>
      <ProblemPage
        title={t("Local database problem")}
        reason={failure === "full" ? t("Your phone's storage is full") : problem.message}
      >
        <Button title={t("Try again")} onPress={() => onTried(retryDatabase())} />
        {/* It costs what was not sent yet, so it is offered only where it helps. */}
        {failure === "damaged" && (
          <Button title={t("Reset local data")} variant="secondary" onPress={reset} />
        )}
      </ProblemPage>
      <AskHost />
    </>
  );
}
