import { useCallback, useEffect, useState } from "react";
import { appState } from "../../platform/appState";
import { filmingPermissions } from "../../platform/VideoNoteCamera";
import { askIfNeeded } from "../../ui/prompts";

/** "refused": the system asks no more, so only its settings help. */
type Access = "asking" | "granted" | "missing" | "refused";

/** For the camera, then the microphone. Asks when it is mounted, and looks again when the person comes back. */
export function useFilmingAccess() {
  const [access, setAccess] = useState<Access>("asking");
  const ask = useCallback(async () => {
    for (const { read, request } of filmingPermissions) {
      const { granted, canAskAgain } = await askIfNeeded(read, request);
      if (!granted) return setAccess(canAskAgain ? "missing" : "refused");
    }
    setAccess("granted");
  }, []);

  useEffect(() => {
    void ask();
    return appState.onChange(async (phase) => {
      if (phase !== "active") return;
      const answers = await Promise.all(filmingPermissions.map(({ read }) => read()));
      if (answers.every(({ granted }) => granted)) setAccess("granted");
    });
  }, [ask]);

  return { access, ask };
}
