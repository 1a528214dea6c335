import type { ListKeyboard } from "./contracts";

export const listKeyboard: ListKeyboard = {
  props: { keyboardDismissMode: "interactive", keyboardShouldPersistTaps: "handled" },
  watchHomeEnd: () => () => {},
};
