/**
 * A search for every place where `part` stands in a text, overlapping places included. Names and texts come
 * from other people, and `indexOf` takes minutes when both repeat themselves; this reads each unit of the text
 * at most twice (Knuth, Morris and Pratt).
 */
export function occurrenceFinder(part: string): (text: string) => number[] {
  const overlaps = ownOverlaps(part);
  return (text) => {
    const found: number[] = [];
    let matched = 0;
    for (let at = part ? text.indexOf(part[0]) : -1; at >= 0 && at < text.length; at++) {
      while (matched > 0 && text[at] !== part[matched]) matched = overlaps[matched - 1];
      if (text[at] === part[matched]) matched += 1;
      if (matched === part.length) {
        found.push(at - part.length + 1);
        matched = overlaps[matched - 1];
      }
    }
    return found;
  };
}

/** For each beginning of `part`: how many of its last units are also its first ones. */
function ownOverlaps(part: string): Int32Array {
  const overlaps = new Int32Array(part.length);
  let matched = 0;
  for (let at = 1; at < part.length; at++) {
    while (matched > 0 && part[at] !== part[matched]) matched = overlaps[matched - 1];
    if (part[at] === part[matched]) matched += 1;
    overlaps[at] = matched;
  }
  return overlaps;
}
