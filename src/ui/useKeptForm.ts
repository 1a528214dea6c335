import { useIsFocused } from "expo-router/react-navigation";
import { useEffect, useEffectEvent, useRef, useState } from "react";
import { keptForms } from "./keptForms";

/**
 * `useState` for what somebody fills in for a chat or a plan: closed by a tap beside it or a step back, the form opens
 * again as it was left, as long as the app runs. The last answer ends that, once it was sent. Nothing is kept without
 * an id, as for a form that changes what others may have changed meanwhile.
 */
export function useKeptForm<Form>(
  name: string,
  id: string,
  empty: Form,
  mayKeep: (form: Form) => boolean = () => true,
) {
  const key = `${name} ${id}`;
  const [first] = useState(empty);
  const kept = () => (keptForms.get(key) as Form | undefined) ?? first;
  const [form, setForm] = useState(kept);
  const isSent = useRef(false);
  const keep = useEffectEvent(() => {
    if (isSent.current || !id) return;
    // Untouched, it begins anew: the days that it offers may be over by then.
    if (form !== first && mayKeep(form)) keptForms.set(key, form);
    else keptForms.delete(key);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever one of them changes
  useEffect(() => keep(), [key, form]);
  const isInFront = useIsFocused();
  const follow = useEffectEvent(() => {
    if (!isSent.current && id && mayKeep(form)) setForm(kept);
  });
  useEffect(() => {
    // The same form may have been opened above, filled in further and sent. Coming back must not offer it again.
    if (isInFront) follow();
  }, [isInFront]);
  const forget = () => {
    isSent.current = true;
    keptForms.delete(key);
  };
  return [form, setForm, forget] as const;
}
