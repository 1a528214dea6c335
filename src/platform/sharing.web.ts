import type { Sharing } from "./contracts";

export const sharing: Sharing = {
  async text(message) {
    if ("share" in navigator && (await offer(message))) return { isCopied: false };
    return navigator.clipboard.writeText(message).then(
      () => ({ isCopied: true }),
      () => ({ isCopied: false }),
    );
  },
};

/** False when no sheet came up. */
async function offer(text: string): Promise<boolean> {
  try {
    await navigator.share({ text });
    return true;
  } catch (error) {
    return error instanceof DOMException && error.name === "AbortError"; // closed without a choice
  }
}
