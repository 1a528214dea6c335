interface IncomingFilesWatch {
  /** Whether the chat lies there; null when there is no mouse. */
  isHere(x: number | null): boolean;
  onOver(isOver: boolean): void;
  onFiles(data: DataTransfer): void;
}

/** Answers how to stop. */
export function watchIncomingFiles({ isHere, onOver, onFiles }: IncomingFilesWatch): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  const follow = (event: DragEvent) => {
    const { dataTransfer, clientX } = event;
    if (!dataTransfer?.types.includes("Files")) return null;
    // Beside the chat too: left alone, the browser would show the file in place of the app.
    event.preventDefault();
    const isTaken = isHere(clientX);
    dataTransfer.dropEffect = isTaken ? "copy" : "none";
    return isTaken ? dataTransfer : null;
  };
  window.addEventListener("dragover", (event) => onOver(follow(event) !== null), { signal });
  window.addEventListener("dragleave", ({ relatedTarget }) => relatedTarget === null && onOver(false), {
    signal,
  });
  window.addEventListener(
    "drop",
    (event) => {
      onOver(false);
      const data = follow(event);
      if (data) onFiles(data);
    },
    { signal },
  );
  window.addEventListener(
    "paste",
    (event) => {
      const data = event.clipboardData;
      // Tables and formatted texts come with a picture of themselves.
      if (!data?.types.includes("Files") || data.types.includes("text/plain") || !isHere(null)) return;
      event.preventDefault();
      onFiles(data);
    },
    { signal },
  );
  return () => listening.abort();
}

/** Folders look like files, but can't be read. */
export function filesIn({ items }: DataTransfer): File[] {
  return [...items].flatMap((item) => {
    if (item.kind !== "file" || item.webkitGetAsEntry()?.isDirectory) return [];
    return item.getAsFile() ?? [];
  });
}
