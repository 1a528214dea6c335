// Runs in the page: what a person would trip over, found by measuring.

export interface Fault {
  kind: "cut" | "overlap" | "no name" | "small" | "axe" | "failed";
  /** The text or control it is about. */
  what: string;
  detail: string;
}

const CONTROLS =
  'a[href], button, input, textarea, select, [tabindex="0"], [role="button"], [role="link"], [role="switch"],' +
  '[role="checkbox"], [role="radio"], [role="tab"], [role="menuitem"], [role="slider"]';
/** What a finger hits without looking, in points; less the finest border, which is thicker in browsers. */
const SMALLEST_TARGET = 44 - 2;

export function findFaults(): Fault[] {
  // Texts that let touches through would be missing where the page is asked what lies at a point.
  const style = document.createElement("style");
  style.textContent = "* { pointer-events: auto !important }";
  document.head.append(style);
  try {
    const lines = visibleLines();
    return [...cutTexts(lines), ...overlappingTexts(lines), ...controlFaults()];
  } finally {
    style.remove();
  }
}

interface Line {
  element: Element;
  text: string;
  box: DOMRect;
  /** What its surroundings leave of it. */
  shown: DOMRect;
  isCut: boolean;
}

/** Each line of each text. */
function visibleLines(): Line[] {
  const lines: Line[] = [];
  const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  while (walker.nextNode()) {
    const node = walker.currentNode;
    const element = node.parentElement;
    const text = node.textContent?.trim();
    if (!text || !element || isIcon(element) || !isDrawn(element)) continue;
    const range = document.createRange();
    range.selectNodeContents(node);
    for (const box of range.getClientRects()) {
      if (box.width < 2 || box.height < 2) continue;
      lines.push({ element, text, box, ...clip(element, box) });
    }
  }
  return lines;
}

function isIcon(element: Element) {
  return /icon/i.test(getComputedStyle(element).fontFamily);
}

function isDrawn(element: Element) {
  const isInvisible = getComputedStyle(element).color === "rgba(0, 0, 0, 0)";
  return !isInvisible && element.checkVisibility({ opacityProperty: true, visibilityProperty: true });
}

/** What can be scrolled to is not cut. */
function clip(element: Element, box: DOMRect) {
  let { left, top, right, bottom } = box;
  let isCut = false;
  for (let around: Element | null = element; around; around = around.parentElement) {
    const { overflowX, overflowY, position } = getComputedStyle(around);
    const edge = around.getBoundingClientRect();
    if (overflowX !== "visible") {
      if (!isScroller(overflowX) && (edge.left - left > 2 || right - edge.right > 2)) isCut = true;
      left = Math.max(left, edge.left);
      right = Math.min(right, edge.right);
    }
    if (overflowY !== "visible") {
      // Line boxes are taller than letters.
      const spare = box.height * 0.3;
      if (!isScroller(overflowY) && (edge.top - top > spare || bottom - edge.bottom > spare)) isCut = true;
      top = Math.max(top, edge.top);
      bottom = Math.min(bottom, edge.bottom);
    }
    if (position === "fixed") break;
  }
  const shown = new DOMRect(left, top, Math.max(0, right - left), Math.max(0, bottom - top));
  return { shown, isCut };
}

function isScroller(overflow: string) {
  return overflow === "auto" || overflow === "scroll";
}

function cutTexts(lines: Line[]): Fault[] {
  return lines
    .filter(({ isCut }) => isCut)
    .map(({ text, box, shown }) => ({
      kind: "cut",
      what: text,
      detail: `${size(shown)} of ${size(box)} to be seen`,
    }));
}

function overlappingTexts(lines: Line[]): Fault[] {
  const shown = lines.filter((line) => line.shown.width > 0 && line.shown.height > 0);
  const faults: Fault[] = [];
  for (const [index, line] of shown.entries()) {
    for (const other of shown.slice(index + 1)) {
      if (line.element.contains(other.element) || other.element.contains(line.element)) continue;
      const left = Math.max(line.shown.left, other.shown.left);
      const top = Math.max(line.shown.top, other.shown.top);
      const width = Math.min(line.shown.right, other.shown.right) - left;
      const height = Math.min(line.shown.bottom, other.shown.bottom) - top;
      if (width < 3 || height < 0.35 * Math.min(line.shown.height, other.shown.height)) continue;
      if (!areBothSeen(line.element, other.element, left + width / 2, top + height / 2)) continue;
      faults.push({ kind: "overlap", what: line.text, detail: `with ${JSON.stringify(other.text)}` });
    }
  }
  return faults;
}

/** Not so when something opaque lies between them, as under a dialog. */
function areBothSeen(one: Element, other: Element, x: number, y: number) {
  const pile = document.elementsFromPoint(x, y);
  const places = [pile.indexOf(one), pile.indexOf(other)].sort((a, b) => a - b);
  return places[0] >= 0 && !pile.slice(places[0], places[1]).some(isOpaque);
}

function isOpaque(element: Element) {
  const { backgroundColor, backgroundImage, opacity } = getComputedStyle(element);
  const alpha = /rgba\(.*, ([\d.]+)\)/.exec(backgroundColor)?.[1] ?? "1";
  return Number(opacity) > 0.9 && (Number(alpha) > 0.9 || backgroundImage !== "none");
}

function controlFaults(): Fault[] {
  const faults: Fault[] = [];
  for (const control of document.querySelectorAll(CONTROLS)) {
    const box = control.getBoundingClientRect();
    const isInput = control instanceof HTMLInputElement; // may be unseen over its drawing
    if (!box.width || !box.height || !(isInput ? control.checkVisibility() : isDrawn(control))) continue;
    const name = nameOf(control);
    const kind = control.getAttribute("role") ?? control.tagName.toLowerCase();
    if (!name) faults.push({ kind: "no name", what: kind, detail: `${place(box)} ${inside(control)}` });
    const target = touchedBox(control);
    const isInText = getComputedStyle(control).display === "inline";
    const isSmall = target.width < SMALLEST_TARGET || target.height < SMALLEST_TARGET;
    if (isSmall && !isInText) {
      faults.push({ kind: "small", what: name || kind, detail: `${kind}, ${size(target)}` });
    }
  }
  return faults;
}

/** What a screen reader says. */
function nameOf(control: Element): string {
  const label = control.getAttribute("aria-label") ?? control.getAttribute("placeholder");
  if (label?.trim()) return label.trim();
  const labelledBy = control.getAttribute("aria-labelledby");
  if (labelledBy) return document.getElementById(labelledBy)?.textContent?.trim() ?? "";
  return wordsIn(control).trim();
}

function wordsIn(node: Node): string {
  if (node instanceof Text) return node.data;
  if (!(node instanceof Element) || node.getAttribute("aria-hidden") === "true") return "";
  const label = node.getAttribute("aria-label") ?? node.getAttribute("alt");
  return label ?? [...node.childNodes].map(wordsIn).join(" ");
}

/** Children may stand out over a control to make it larger for fingers, unless it cuts them off. */
function touchedBox(control: Element) {
  let { left, top, right, bottom } = control.getBoundingClientRect();
  const widen = (element: Element) => {
    if (getComputedStyle(element).overflow !== "visible") return;
    for (const child of element.children) {
      const box = child.getBoundingClientRect();
      if (box.width && box.height) {
        left = Math.min(left, box.left);
        top = Math.min(top, box.top);
        right = Math.max(right, box.right);
        bottom = Math.max(bottom, box.bottom);
      }
      widen(child);
    }
  };
  widen(control);
  return new DOMRect(left, top, right - left, bottom - top);
}

function size({ width, height }: DOMRect) {
  return `${Math.round(width)} × ${Math.round(height)}`;
}

function place({ left, top }: DOMRect) {
  return `at ${Math.round(left)}, ${Math.round(top)}`;
}

/** To find a control that has no name. */
function inside(control: Element) {
  const words = control.parentElement?.textContent?.trim().slice(0, 40);
  return words ? `beside ${JSON.stringify(words)}` : "";
}

/**
 * As on a phone whose owner has set the largest letters. There, too, icons and drawings keep their size, lines that
 * must fit shrink back, and the system's bars have their own limits.
 */
export function doubleTexts() {
  const texts = [...document.body.querySelectorAll<HTMLElement>("*:not([data-fits])")].filter(
    (element) =>
      !isDoubled(element) &&
      !isIcon(element) &&
      !isInDrawing(element) &&
      !isInBar(element) &&
      hasLetters(element),
  );
  const sizes = texts.map((element) => {
    const { fontSize, lineHeight } = getComputedStyle(element);
    return { fontSize: parseFloat(fontSize), lineHeight: parseFloat(lineHeight) };
  });
  for (const [index, element] of texts.entries()) {
    const { fontSize, lineHeight } = sizes[index];
    element.style.setProperty("font-size", `${fontSize * 2}px`, "important");
    element.style.setProperty("overflow-wrap", "anywhere"); // phones break a word that is wider than the screen
    if (lineHeight) element.style.setProperty("line-height", `${lineHeight * 2}px`, "important");
  }
  return texts.length;
}

/** No longer so when the app has set another size since. */
function isDoubled(element: HTMLElement) {
  return element.style.getPropertyPriority("font-size") === "important";
}

function isInBar(element: Element) {
  const isTitle = element.role === "heading" && getComputedStyle(element).whiteSpace === "nowrap";
  return isTitle || element.closest('a[role="tab"]') !== null;
}

function isInDrawing(element: Element) {
  return element.parentElement?.closest('[aria-hidden="true"]') != null;
}

function hasLetters(element: HTMLElement) {
  if (element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement) return true;
  // Blanks that may not break hold a place, and grow with the letters.
  return [...element.childNodes].some((node) => node instanceof Text && /[^ \n]/.test(node.data));
}

/** How much taller the window would have to be to show all of the longest scrolling part. */
export function hiddenHeight(): number {
  const scrollers = [...document.querySelectorAll("*")].filter(
    (element) => isScroller(getComputedStyle(element).overflowY) && element.clientWidth > innerWidth / 2,
  );
  return Math.max(0, ...scrollers.map(({ scrollHeight, clientHeight }) => scrollHeight - clientHeight));
}
