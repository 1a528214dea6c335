import { useEffect, useRef, useState } from "react";

const forms = new Map<string, unknown>();

/** At sign-out. */
export function forgetForms() {
  forms.clear();
}

/**
 * `useState` for what somebody fills in for a chat: closed by a tap beside it or a step back, the form opens again as it
 * was left, as long as the app runs. The last answer ends that, once it was sent.
 */
export function useKeptForm<Form>(name: string, conversationId: string, empty: Form) {
  const key = `${name} ${conversationId}`;
  const [form, setForm] = useState(() => (forms.get(key) as Form | undefined) ?? empty);
  const isSent = useRef(false);
  useEffect(() => {
    if (!isSent.current) forms.set(key, form);
  }, [key, form]);
  const forget = () => {
    isSent.current = true;
    forms.delete(key);
  };
  return [form, setForm, forget] as const;
}
