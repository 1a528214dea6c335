/**
 * For a button that stands for one of several values: tells screen readers whether it is the chosen one. Phones
 * call that selected, browsers pressed.
 */
export function choiceProps(isChosen: boolean) {
  return {
    accessibilityRole: "button",
    accessibilityState: { selected: isChosen },
    "aria-pressed": isChosen,
  } as const;
}
