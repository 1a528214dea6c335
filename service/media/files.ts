import { closeSync, copyFileSync, mkdirSync, openSync, readSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";

/** The bytes of uploaded files. Their names are ids that the service made itself. */
export interface Files {
  write(name: string, bytes: Uint8Array): void;
  /** `end` is the first byte left out. */
  read(name: string, start: number, end: number): Uint8Array;
  copy(name: string, copyName: string): void;
  remove(name: string): void;
}

export class FolderFiles implements Files {
  constructor(private readonly folder: string) {
    mkdirSync(folder, { recursive: true });
  }

  write(name: string, bytes: Uint8Array) {
    try {
      writeFileSync(this.path(name), bytes);
    } catch (error) {
      this.remove(name); // each further try would fill the disk with one more half of the file
      throw error;
    }
  }

  read(name: string, start: number, end: number) {
    const bytes = new Uint8Array(end - start);
    const file = openSync(this.path(name), "r");
    try {
      return bytes.subarray(0, readSync(file, bytes, 0, bytes.length, start));
    } finally {
      closeSync(file);
    }
  }

  copy(name: string, copyName: string) {
    copyFileSync(this.path(name), this.path(copyName));
  }

  remove(name: string) {
    rmSync(this.path(name), { force: true });
  }

  private path(name: string) {
    return join(this.folder, name);
  }
}

export class MemoryFiles implements Files {
  private readonly all = new Map<string, Uint8Array>();

  write(name: string, bytes: Uint8Array) {
    this.all.set(name, bytes);
  }

  read(name: string, start: number, end: number) {
    return this.all.get(name)!.subarray(start, end);
  }

  copy(name: string, copyName: string) {
    this.all.set(copyName, this.all.get(name)!);
  }

  remove(name: string) {
    this.all.delete(name);
  }
}
