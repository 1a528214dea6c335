/** Sealed files have a plain copy on the phone already; the picture view must not put another one on the disk. */
export function cachePolicyFor(source: { uri?: string | null } | null | undefined): "disk" | "memory" {
  const address = source?.uri;
  return typeof address !== "string" || /^https?:/i.test(address) ? "disk" : "memory";
}
