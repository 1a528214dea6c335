/** Browsers lay white below pictures while they draw them. */
export function WhitePaper() {
  return null;
}
