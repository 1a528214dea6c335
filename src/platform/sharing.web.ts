import type { Sharing } from "./contracts";
import { blobAt, fileStore } from "./fileStore.web";

export const sharing: Sharing = {
  async text(message) {
    if ("share" in navigator && (await offer({ text: message }))) return { isCopied: false };
    return navigator.clipboard.writeText(message).then(
      () => ({ isCopied: true }),
      () => ({ isCopied: false }),
    );
  },
  async file(address, { mime }) {
    const file = await fileAt(address, mime);
    const isOffered = "canShare" in navigator && navigator.canShare({ files: [file] });
    if (!isOffered || !(await offer({ files: [file] }))) save(file);
  },
  // Never in a tab: a page or drawing that somebody sent would run its scripts there as part of the app.
  async open(address, mime) {
    save(await fileAt(address, mime));
    return true;
  },
};

async function fileAt(address: string, mime: string) {
  const name = fileStore.ownPlace(address)?.split("/").at(-1) ?? "file";
  return new File([await blobAt(address)], name, { type: mime });
}

function save(file: File) {
  const link = document.createElement("a");
  link.href = URL.createObjectURL(file);
  link.download = file.name;
  link.click();
  URL.revokeObjectURL(link.href);
}

/** False when no sheet came up. */
async function offer(data: ShareData): Promise<boolean> {
  try {
    await navigator.share(data);
    return true;
  } catch (error) {
    return error instanceof DOMException && error.name === "AbortError"; // closed without a choice
  }
}
