import { useCallback, useRef, useState } from "react";
import { useWindowDimensions } from "react-native";
import type { MapBounds, MapHandle, MapPadding, MapState, MapTarget } from "../../platform/mapContract";
import { boundsOf, type Place, paddingWithin, spanMeters, zoomToFit } from "./mapGeometry";

/** A box no larger is centred instead of fitted. */
const NEAR_SPAN_M = 300;
const NEAR_ZOOM = 15;
const WORLD: MapTarget & { zoom: number } = { center: [0, 20], zoom: 1.5 };
const FIT_PADDING: MapPadding = { top: 190, right: 70, bottom: 150, left: 70 };
/** For a panel that was not measured yet. */
const PANEL_ALLOWANCE = 250;
const FLIGHT_MS = 450;
/** Smaller changes would label and group the markers anew all the time. */
const ZOOM_STEP = 0.25;

/** Where the map looks, and the zoom by which markers are grouped. `panelHeight`: 0 until it is known, null without one. */
export function useCamera(places: Place[], panelHeight: number | null) {
  const { width, height } = useWindowDimensions();
  const handle = useRef<MapHandle>(null);
  const fitPadding = paddingWithin(width, height, {
    ...FIT_PADDING,
    bottom: FIT_PADDING.bottom + (panelHeight === null ? 0 : panelHeight || PANEL_ALLOWANCE),
  });
  const [start] = useState(() => startFor(places, fitPadding, width, height));
  const [shownZoom, setShownZoom] = useState(start.zoom);
  const zoom = useRef(start.zoom);

  const noteZoom = useCallback((next: number) => {
    zoom.current = next;
    setShownZoom((shown) => (Math.abs(next - shown) >= ZOOM_STEP ? next : shown));
  }, []);

  /** The zoom that the flight ends with counts at once. */
  const flyTo = (place: Place, leastZoom: number, durationMs = FLIGHT_MS) => {
    const next = Math.max(zoom.current, leastZoom);
    handle.current?.move({ center: [place.lng, place.lat], zoom: next }, durationMs);
    noteZoom(next);
  };
  const frame = (bounds: MapBounds, wanted: MapPadding, durationMs: number) => {
    const padding = paddingWithin(width, height, wanted);
    handle.current?.move({ bounds, padding }, durationMs);
    noteZoom(zoomToFit(bounds, width, height, padding));
  };
  return {
    handle,
    start: start.target,
    shownZoom,
    flyTo,
    frame,
    centerOn(place: Place, nextZoom: number, durationMs: number) {
      handle.current?.move({ center: [place.lng, place.lat], zoom: nextZoom }, durationMs);
      noteZoom(nextZoom);
    },
    /** False without anything to show. */
    fitAll(durationMs: number): boolean {
      const bounds = boundsOf(places);
      if (!bounds) return false;
      if (spanMeters(bounds) < NEAR_SPAN_M) flyTo(middleOf(bounds), NEAR_ZOOM);
      else frame(bounds, fitPadding, durationMs);
      return true;
    },
    onMoveEnd: useCallback((state: MapState) => noteZoom(state.zoom), [noteZoom]),
  };
}

function startFor(places: Place[], padding: MapPadding, width: number, height: number) {
  const bounds = boundsOf(places);
  if (!bounds) return { target: WORLD, zoom: WORLD.zoom };
  if (spanMeters(bounds) < NEAR_SPAN_M) {
    const { lat, lng } = middleOf(bounds);
    const target: MapTarget = { center: [lng, lat], zoom: NEAR_ZOOM, padding };
    return { target, zoom: NEAR_ZOOM };
  }
  return { target: { bounds, padding }, zoom: zoomToFit(bounds, width, height, padding) };
}

function middleOf([west, south, east, north]: MapBounds): Place {
  return { lat: (south + north) / 2, lng: (west + east) / 2 };
}
