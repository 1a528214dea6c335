import { toB64, utf8 } from "../primitives";

/** Finds secrets in whatever was written down, in every form in which they could stand there. */
export class Secrets {
  private readonly nameByForm = new Map<string, string>();

  addText(name: string, text: string) {
    this.add(name, text, toB64(utf8(text)));
  }

  addKey(name: string, key: Uint8Array) {
    const base64 = Buffer.from(key).toString("base64").replace(/=+$/, "");
    this.add(name, toB64(key), base64, Buffer.from(key).toString("hex"), key.join(","));
  }

  /** Only their names: a failing test must not tell them either. */
  foundIn(written: string): string[] {
    const text = withoutSpaces(written);
    const found = [...this.nameByForm].filter(([form]) => text.includes(form)).map(([, name]) => name);
    return [...new Set(found)];
  }

  private add(name: string, ...forms: string[]) {
    for (const form of forms) this.nameByForm.set(withoutSpaces(form), name);
  }
}

/** Printed lists and long texts are broken into lines. */
function withoutSpaces(text: string) {
  return text.replace(/\s+/g, "");
}
