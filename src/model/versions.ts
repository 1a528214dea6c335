/** Compares the first three numbers; what follows them ("-beta.4", "+7") does not count. */
export function compareVersions(a: string | undefined, b: string | undefined): -1 | 0 | 1 {
  const left = versionNumbers(a);
  const right = versionNumbers(b);
  for (const index of [0, 1, 2]) {
    if (left[index] < right[index]) return -1;
    if (left[index] > right[index]) return 1;
  }
  return 0;
}

function versionNumbers(version = ""): number[] {
  const pieces = version.split(/[.+-]/);
  return [0, 1, 2].map((index) => Number.parseInt(pieces[index] ?? "", 10) || 0);
}
