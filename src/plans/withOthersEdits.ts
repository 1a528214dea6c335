/** Two people may put the same thing right at once. What was left alone here since `start` is as in `latest`. */
export function withOthersEdits<Form extends object>(form: Form, start: Form, latest: Form): Form {
  const isEdited = ([field, value]: [string, unknown]) => value !== start[field as keyof Form];
  return { ...latest, ...Object.fromEntries(Object.entries(form).filter(isEdited)) };
}
