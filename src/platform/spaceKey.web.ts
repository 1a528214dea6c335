// react-native-web lets the space bar press buttons, but no tabs, radio buttons and the like.
const CONTROLS = ':is([role="tab"], [role="radio"], [role="checkbox"], [role="switch"]):not(input)';

document.addEventListener("keydown", (event) => {
  if (event.key !== " " || !(event.target instanceof HTMLElement) || !event.target.matches(CONTROLS)) return;
  event.preventDefault(); // it would scroll the page
  event.target.click();
});

export {};
