import type { ErrorBoundaryProps } from "expo-router";
import { useEffect } from "react";
import { recordCrash } from "../foundation/crashReports";
import { t } from "../foundation/i18n";
import { appUpdates } from "../platform/appUpdates";
import { restartApp } from "../platform/restart";
import { Button } from "../ui/Button";
import { ProblemPage } from "./ProblemPage";

/** Shown when drawing the app failed. */
export function ErrorBoundary({ error, retry }: ErrorBoundaryProps) {
  // A part of the page that did not load stays missing until the page loads again, which takes a connection.
  const isPartMissing = error.name === "AsyncRequireError";
  const tryAgain = () => (isPartMissing ? appUpdates.isAvailable().then(restartApp, retry) : retry());
  useEffect(() => recordCrash("render", error, false), [error]);
  return (
    <ProblemPage title={t("Something went wrong")} problem={error}>
      <Button title={t("Try again")} onPress={() => void tryAgain()} />
    </ProblemPage>
  );
}
