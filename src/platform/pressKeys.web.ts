const BUTTONS = ':is(button, [role="button"])';
// What react-native-web leaves to the browser, which presses neither of these: links without an address with the
// Enter key, and tabs, radio buttons and the like with the space bar.
const LINKS = '[role="link"]:not(a)';
const CHOICES = ':is([role="tab"], [role="radio"], [role="checkbox"], [role="switch"]):not(input)';

document.addEventListener(
  "keydown",
  (event) => {
    const { key, repeat, target } = event;
    if (!(target instanceof HTMLElement)) return;
    if (repeat) {
      // A key held down would press on, and then whatever has the focus next.
      if (key === "Enter" && target.matches(BUTTONS)) event.preventDefault();
      return;
    }
    if (key === "Enter" && target.matches(LINKS)) target.click();
    if (key === " " && target.matches(CHOICES)) {
      event.preventDefault(); // it would scroll the page
      target.click();
    }
  },
  { capture: true }, // a link lets the event go no further
);

export {};
