/** The libraries for calls are large: they load with the first one, or while it rings. */
export async function loadSession() {
  const { installMediaGlobals } = await import("../../platform/mediaGlobals");
  installMediaGlobals(); // before any code of the media room
  return import("./Session");
}
