import type { ErrorBoundaryProps } from "expo-router";
import { useEffect } from "react";
import { recordCrash } from "../foundation/crashReports";
import { t } from "../foundation/i18n";
import { Button } from "../ui/Button";
import { ProblemPage } from "./ProblemPage";

/** Shown when drawing the app failed. */
export function ErrorBoundary({ error, retry }: ErrorBoundaryProps) {
  useEffect(() => recordCrash("render", error, false), [error]);
  return (
    <ProblemPage title={t("Something went wrong")} problem={error}>
      <Button title={t("Try again")} onPress={retry} />
    </ProblemPage>
  );
}
