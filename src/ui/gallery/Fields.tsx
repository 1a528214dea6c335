/*
 * Shows text fields with labels, icons, hidden text, an error and several lines. They keep their
 * own text; only the error lives here.
 */
import { useState } from "react";
import { Button } from "../Button";
import { TextField } from "../TextField";

export function Fields() {
  // Starts with an error. Each press puts the current time into the text, so that the message
  // changes.
  const [error, setError] = useState<string | null>("That name is taken");
  return (
    <>
      <TextField label="Username" placeholder="ana" icon="at-outline" autoCapitalize="none" />
      <TextField label="Password" defaultValue="correct horse" secureTextEntry />
      <TextField label="With an error" defaultValue="ben" error={error} />
      <Button
        title="Another error"
        variant="secondary"
        onPress={() => setError(`That name was taken at ${new Date().toLocaleTimeString()}`)}
      />
      <TextField accessibilityLabel="Search" placeholder="Search" icon="search" />
      <TextField label="About you" placeholder="A few lines" multiline />
    </>
  );
}
