/**
 * The id of one ringing. A call can ring the same person again; each time needs an id of its own, or the
 * phone takes the new ring for the one that was dismissed. Every device works out the same one.
 */
export function ringIdOf(callId: string, startedAt: string, rungAt: string | undefined): string {
  if (!rungAt || rungAt === startedAt) return callId;
  const rungAtMs = Date.parse(rungAt);
  const digits = callId.replaceAll("-", "").toLowerCase();
  if (!Number.isFinite(rungAtMs) || !/^[0-9a-f]{32}$/.test(digits)) return callId;

  // 48 bits, where the number operators would cut at 32.
  const tail = BigInt.asUintN(48, BigInt(`0x${digits.slice(20)}`) ^ BigInt(rungAtMs));
  const ringId = digits.slice(0, 20) + tail.toString(16).padStart(12, "0");
  return ringId.replace(/^(.{8})(.{4})(.{4})(.{4})(.{12})$/, "$1-$2-$3-$4-$5");
}
