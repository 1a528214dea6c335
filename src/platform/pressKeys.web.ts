const BUTTONS = ':is(button, [role="button"])';
// What react-native-web leaves to the browser, which presses neither of these: links without an address with the
// Enter key, and tabs, radio buttons and the like with the space bar.
const LINKS = '[role="link"]:not(a)';
const CHOICES = ':is([role="tab"], [role="radio"], [role="checkbox"], [role="switch"]):not(input)';

/** Pressed again so soon, a key is meant for the same button, and not for what has got the focus meanwhile. */
const AGAIN_MS = 500;
let last: KeyboardEvent | undefined;

document.addEventListener(
  "keydown",
  (event) => {
    const { key, repeat, target, timeStamp } = event;
    const before = last;
    last = event;
    if (!(target instanceof HTMLElement)) return;
    if (repeat) {
      // A key held down would press on, and then whatever has the focus next.
      if (key === "Enter" && target.matches(BUTTONS)) event.preventDefault();
      return;
    }
    const presses = key === "Enter" || key === " ";
    const isAgain = presses && before?.key === key && timeStamp - before.timeStamp < AGAIN_MS;
    if (isAgain && before.target !== target && (isButton(before.target) || isButton(target))) {
      last = before; // or a third press would count
      event.stopPropagation(); // a field would send what is half-written there
      return event.preventDefault();
    }
    if (key === "Enter" && target.matches(LINKS)) target.click();
    if (key === " " && target.matches(CHOICES)) {
      event.preventDefault(); // it would scroll the page
      target.click();
    }
  },
  { capture: true }, // a link lets the event go no further
);

// A button can get the focus while the key goes down, as when that brings the hidden controls of a call back. Browsers
// would press it.
document.addEventListener(
  "keypress",
  (event) => {
    const { key, target } = event;
    const isMeant = target === last?.target;
    if (key === "Enter" && !isMeant && target instanceof HTMLElement && target.matches(BUTTONS)) {
      event.preventDefault();
    }
  },
  { capture: true },
);

function isButton(target: EventTarget | null) {
  return target instanceof HTMLElement && target.matches(BUTTONS);
}

export {};
