/** Bars for a voice message that came without any. The same file always looks the same. */
export function waveformFor(blobId: string, count = 28): number[] {
  let state = hashOf(blobId);
  let level = 0.5;
  return Array.from({ length: count }, () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    // Neighbours are alike, as in speech.
    level = 0.35 * level + 0.65 * ((state >>> 8) / 0xffffff);
    return Math.round(100 * (0.2 + 0.8 * level)) / 100;
  });
}

/** FNV-1a in 32 bits. */
function hashOf(text: string): number {
  let hash = 2_166_136_261;
  for (let index = 0; index < text.length; index++) {
    hash = Math.imul(hash ^ text.charCodeAt(index), 16_777_619) >>> 0;
  }
  return hash;
}
