// react-native-web leaves the Enter key on links to the browser, which presses only those with an address.
document.addEventListener(
  "keydown",
  ({ key, repeat, target }) => {
    if (key !== "Enter" || repeat || !(target instanceof HTMLElement)) return;
    if (target.matches('[role="link"]:not(a)')) target.click();
  },
  { capture: true }, // the link itself lets the event go no further
);

export {};
