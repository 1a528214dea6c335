const UNREADABLE = "\uFFFD";

/** For bytes that travel between phones: on every platform the same, also for halves of an emoji. */
export function utf8Encode(text: string): Uint8Array {
  const bytes: number[] = [];
  for (const character of text) {
    const code = character.codePointAt(0) ?? 0;
    if (code < 0x80) bytes.push(code);
    else if (code < 0x800) bytes.push(0xc0 | (code >> 6), following(code));
    else if (code < 0x10000) bytes.push(0xe0 | (code >> 12), following(code >> 6), following(code));
    else bytes.push(0xf0 | (code >> 18), following(code >> 12), following(code >> 6), following(code));
  }
  return Uint8Array.from(bytes);
}

/** Makes text of damaged bytes too, as far as it goes. Throws only for a code that no character can have. */
export function utf8Decode(bytes: Uint8Array): string {
  let text = "";
  let position = 0;
  while (position < bytes.length) {
    const lead = bytes[position++];
    if (lead < 0x80) {
      text += String.fromCharCode(lead);
      continue;
    }
    const length = followingBytes(lead);
    if (length === 0) {
      text += UNREADABLE;
      continue;
    }
    let code = lead & (0x3f >> length);
    for (let index = 0; index < length; index++) code = (code << 6) | ((bytes[position++] ?? 0) & 0x3f);
    text += String.fromCodePoint(code);
  }
  return text;
}

function following(code: number) {
  return 0x80 | (code & 0x3f);
}

function followingBytes(lead: number) {
  if (lead < 0xc0 || lead > 0xf7) return 0;
  if (lead < 0xe0) return 1;
  return lead < 0xf0 ? 2 : 3;
}
