import { useEffect, useMemo, useState } from "react";
import { MAP_STYLE_SERVICE } from "../../foundation/config";
import { useScheme } from "../../ui/theme";
import type { Place } from "./mapGeometry";
import world from "./world.json";

export const MAP_STYLE_URL = `${MAP_STYLE_SERVICE}/styles/liberty`;
export const MAP_STYLE_URL_DARK = `${MAP_STYLE_SERVICE}/styles/dark`;

/** Parts of a degree in which the outline is kept. */
const PARTS = 100;

const PAINT = {
  light: { water: "#CFE3F5", land: "#F4F2EC", border: "#D3CFC4" },
  dark: { water: "#0E1626", land: "#1C2536", border: "#37435A" },
};

type Line = [number, number][];

interface MapLook {
  look: object;
  /** Nothing on the plain ground tells how far things are. */
  showsScale: boolean;
}

/** Streets from the style service, or the plain outline of the world while it can't be reached. */
export function useMapLook(around: Place | null | undefined): MapLook {
  const scheme = useScheme();
  const url = scheme === "dark" ? MAP_STYLE_URL_DARK : MAP_STYLE_URL;
  const [loaded, setLoaded] = useState<{ url: string; look: object } | null>(null);
  useEffect(() => {
    const leaving = new AbortController();
    const load = async () => {
      const answer = await fetch(url, { signal: leaving.signal });
      if (answer.ok) setLoaded({ url, look: await answer.json() });
    };
    load().catch(() => {}); // the outline stays
    return () => leaving.abort();
  }, [url]);
  // In whole degrees: the ground stays while somebody walks.
  const [lat, lng] = [Math.round(around?.lat ?? 0), Math.round(around?.lng ?? 0)];
  const plain = useMemo(() => plainLook(scheme, { lat, lng }), [scheme, lat, lng]);
  return loaded?.url === url ? { look: loaded.look, showsScale: false } : { look: plain, showsScale: true };
}

function plainLook(scheme: keyof typeof PAINT, around: Place): object {
  const { water, land, border } = PAINT[scheme];
  const line = (id: string, source: string, more: object = {}) => ({
    ...{ id, type: "line", source, paint: { "line-color": border } },
    ...more,
  });
  return {
    version: 8,
    sources: {
      land: sourceOf({ type: "MultiPolygon", coordinates: world.land.map((rings) => rings.map(lineOf)) }),
      borders: sourceOf({ type: "MultiLineString", coordinates: world.borders.map(lineOf) }),
      wide: sourceOf({ type: "MultiLineString", coordinates: gridAround(around, 10_000) }),
      near: sourceOf({ type: "MultiLineString", coordinates: gridAround(around, 1000) }),
    },
    layers: [
      { id: "water", type: "background", paint: { "background-color": water } },
      { id: "land", type: "fill", source: "land", paint: { "fill-color": land } },
      line("borders", "borders"),
      line("wide", "wide", { minzoom: 8 }),
      line("near", "near", { minzoom: 12 }),
    ],
  };
}

/** Squares with sides of so many metres, so that a map without streets still moves and measures. */
function gridAround({ lat, lng }: Place, meters: number): Line[] {
  const reach = 0.75;
  const stepUp = meters / 111_195;
  const stepAside = stepUp / Math.cos((lat * Math.PI) / 180);
  const lines: Line[] = [];
  for (let x = lng - reach; x <= lng + reach; x += stepAside) {
    lines.push([
      [x, lat - reach],
      [x, lat + reach],
    ]);
  }
  for (let y = lat - reach; y <= lat + reach; y += stepUp) {
    lines.push([
      [lng - reach, y],
      [lng + reach, y],
    ]);
  }
  return lines;
}

function sourceOf(geometry: object) {
  return { type: "geojson", data: { type: "Feature", properties: {}, geometry } };
}

/** Each point is kept as its way from the one before. */
function lineOf(text: string): Line {
  const steps = text.split(" ").map(Number);
  const at = [0, 0];
  const line: Line = [];
  for (let index = 0; index < steps.length; index += 2) {
    at[0] += steps[index];
    at[1] += steps[index + 1];
    line.push([at[0] / PARTS, at[1] / PARTS]);
  }
  return line;
}
