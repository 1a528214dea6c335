/** The first `maxBytes` of an answer's body. What lies behind them is never received, however long it goes on. */
export async function readAtMost(answer: Response, maxBytes: number): Promise<Uint8Array> {
  const reader = answer.body?.getReader();
  const pieces: Uint8Array[] = [];
  let length = 0;
  while (reader && length < maxBytes) {
    const { done, value } = await reader.read();
    if (done) break;
    pieces.push(value.subarray(0, maxBytes - length));
    length += pieces[pieces.length - 1].length;
  }
  reader?.cancel().catch(() => {});

  const bytes = new Uint8Array(length);
  let end = 0;
  for (const piece of pieces) {
    bytes.set(piece, end);
    end += piece.length;
  }
  return bytes;
}
