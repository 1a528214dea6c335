import { useState } from "react";

/** The last value there was. With it a sheet that closes still shows what it was open for. */
export function useLastGiven<Value>(value: Value | null): Value | null {
  const [last, setLast] = useState(value);
  if (value !== null && !Object.is(value, last)) setLast(value);
  return value ?? last;
}
