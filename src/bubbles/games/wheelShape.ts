/** In degrees, clockwise: after so many whole turns, the middle of a segment stands under the pointer. */
export function restingAngle(index: number, count: number, turns: number): number {
  return turns * 360 - ((index + 0.5) * 360) / count;
}

/** The outline of a segment of less than the whole disc. The first one begins at twelve o'clock. */
export function slicePath(index: number, slice: number, center: number, radius: number): string {
  const rimPoint = (degrees: number) => {
    const angle = (degrees * Math.PI) / 180;
    return `${round(center + radius * Math.sin(angle))} ${round(center - radius * Math.cos(angle))}`;
  };
  const isLarge = slice > 180 ? 1 : 0;
  const [start, end] = [rimPoint(index * slice), rimPoint((index + 1) * slice)];
  return `M${center} ${center}L${start}A${radius} ${radius} 0 ${isLarge} 1 ${end}Z`;
}

const LONGEST_LABEL = 11;

export function shortLabel(label: string): string {
  if (label.length <= LONGEST_LABEL) return label;
  // Half an emoji would be drawn as a box.
  return `${label.slice(0, LONGEST_LABEL - 1).replace(/[\uD800-\uDBFF]$/, "")}…`;
}

function round(value: number): number {
  return Math.round(value * 100) / 100;
}
