/** How often everything came up. */
export class Tally {
  readonly counts: Record<string, number> = {};

  add(name: string, count = 1) {
    this.counts[name] = (this.counts[name] ?? 0) + count;
  }

  addAll(counts: Record<string, number>) {
    for (const [name, count] of Object.entries(counts)) this.add(name, count);
  }
}
