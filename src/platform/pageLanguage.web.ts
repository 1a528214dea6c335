/** Screen readers pronounce a page by it, and browsers offer to translate what seems to be in another language. */
export function setPageLanguage(tag: string) {
  document.documentElement.lang = tag;
}
