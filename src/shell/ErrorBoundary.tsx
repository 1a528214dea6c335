import type { ErrorBoundaryProps } from "expo-router";
import { useEffect, useState } from "react";
import { databaseError } from "../db/connection";
import { DatabaseError } from "../db/DatabaseError";
import { recordCrash } from "../foundation/crashReports";
import { t } from "../foundation/i18n";
import { appUpdates } from "../platform/appUpdates";
import { restartApp } from "../platform/restart";
import { Button } from "../ui/Button";
import { DatabaseProblem } from "./DatabaseProblem";
import { ProblemPage } from "./ProblemPage";

/** Shown when drawing the app failed. */
export function ErrorBoundary({ error, retry }: ErrorBoundaryProps) {
  const [problem, setProblem] = useState(() => databaseProblemBehind(error));
  // A part of the page that did not load stays missing until the page loads again, which takes a connection.
  const isPartMissing = error.name === "AsyncRequireError";
  const tryAgain = () => (isPartMissing ? appUpdates.isAvailable().then(restartApp).catch(retry) : retry());
  useEffect(() => recordCrash("render", error, false), [error]);

  if (problem) {
    // Much in memory stems from the database as it was.
    const goOn = () => restartApp().catch(retry);
    return <DatabaseProblem problem={problem} onTried={(still) => (still ? setProblem(still) : goOn())} />;
  }
  return (
    <ProblemPage title={t("Something went wrong")} reason={error.message}>
      <Button title={t("Try again")} onPress={() => void tryAgain()} />
    </ProblemPage>
  );
}

function databaseProblemBehind(error: Error) {
  const concernsAll = error instanceof DatabaseError && error.failure !== "other";
  return concernsAll ? error : databaseError();
}
