/** In the order in which the settings offer them. */
export const ACCENT_NAMES = ["violet", "ocean", "sunset", "forest", "rose", "graphite"] as const;

export type AccentName = (typeof ACCENT_NAMES)[number];

export function isAccentName(name: unknown): name is AccentName {
  return ACCENT_NAMES.some((known) => known === name);
}
