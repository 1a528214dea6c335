import type { ErrorBoundaryProps } from "expo-router";
import { useEffect } from "react";
import { recordCrash } from "../foundation/crashReports";
import { t } from "../foundation/i18n";
import { appUpdates } from "../platform/appUpdates";
import { Button } from "../ui/Button";
import { ProblemPage } from "./ProblemPage";

/** Shown when drawing the app failed. */
export function ErrorBoundary({ error, retry }: ErrorBoundaryProps) {
  // A part of the page that did not load stays missing until the whole page loads again.
  const tryAgain = error.name === "AsyncRequireError" ? () => void appUpdates.reload() : retry;
  useEffect(() => recordCrash("render", error, false), [error]);
  return (
    <ProblemPage title={t("Something went wrong")} problem={error}>
      <Button title={t("Try again")} onPress={tryAgain} />
    </ProblemPage>
  );
}
