import "./mapView.css";
import {
  AttributionControl,
  Map as LibraryMap,
  Marker,
  NavigationControl,
  ScaleControl,
  setWorkerUrl,
} from "maplibre-gl";
import {
  createContext,
  memo,
  useContext,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { createPortal } from "react-dom";
import { Pressable } from "react-native";
import { t } from "../foundation/i18n";
import { location } from "./location";
import type { Fix } from "./locationContract";
import type { MapHandle, MapPinProps, MapTarget, MapViewProps } from "./mapContract";

setWorkerUrl("/maplibre-gl-worker.mjs");

const NEAREST = 18;
const ME_PACE = { distanceM: 5 };

const MapContext = createContext<LibraryMap | null>(null);

/** Import it only where a map is about to show: the library is large. */
export function MapView({
  handle,
  look,
  start,
  showsMe = false,
  showsScale = false,
  credits,
  children,
  ...events
}: MapViewProps) {
  const place = useRef<HTMLDivElement>(null);
  const [map, setMap] = useState<LibraryMap | null>(null);
  const [attempt, setAttempt] = useState(1);
  /** Asked for before there was a map. */
  const firstMove = useRef<Parameters<MapHandle["move"]> | null>(null);
  const latest = useRef(events);
  useLayoutEffect(() => {
    latest.current = events;
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: made once; what changes later has effects of its own
  useEffect(() => {
    const { bounds, ...options } = fitOf(start);
    const made = new LibraryMap({
      container: place.current!,
      style: look as never,
      bounds,
      fitBoundsOptions: options,
      attributionControl: false,
      maxPitch: 0,
      locale: { "Map.Title": t("Map") },
    });
    made.addControl(new AttributionControl({ compact: true }), "top-right");
    made.addControl(new NavigationControl({ showZoom: false }), "top-right");
    made.on("click", ({ originalEvent }) => {
      if (originalEvent.target === made.getCanvas()) latest.current.onPress?.();
    });
    made.on("rotate", () => {
      made.getContainer().classList.toggle("map-turned", Math.abs(made.getBearing()) > 1);
    });
    made.on("movestart", () => latest.current.onMoveStart?.());
    made.on("moveend", (event) => {
      const { lat, lng } = made.getCenter();
      const isByHand = Boolean((event as { originalEvent?: unknown }).originalEvent);
      latest.current.onMoveEnd?.({ lat, lng, zoom: made.getZoom(), isByHand });
    });
    setMap(made);
    // Without a connection its worker did not come, and the library asks only once.
    const startOver = () => {
      if (made.loaded()) return;
      firstMove.current = [{ center: made.getCenter().toArray(), zoom: made.getZoom() }, 0];
      setAttempt((count) => count + 1);
    };
    window.addEventListener("online", startOver);
    return () => {
      window.removeEventListener("online", startOver);
      made.remove();
    };
  }, [attempt]);

  const shownLook = useRef(look);
  useEffect(() => {
    if (shownLook.current !== look) map?.setStyle(look as never);
    shownLook.current = look;
  }, [map, look]);

  useEffect(() => {
    if (!map || !showsScale) return;
    const scale = new ScaleControl({ maxWidth: 80 });
    map.addControl(scale, "top-right");
    return () => {
      // With the map, its controls have gone already.
      if (map.hasControl(scale)) map.removeControl(scale);
    };
  }, [map, showsScale]);

  useImperativeHandle(
    handle,
    () => ({
      move(target, duration) {
        if (map) moveTo(map, target, duration);
        else firstMove.current = [target, duration];
      },
    }),
    [map],
  );
  useEffect(() => {
    if (map && firstMove.current) moveTo(map, ...firstMove.current);
    firstMove.current = null;
  }, [map]);

  const corner = { "--credits-top": `${credits.top}px`, "--credits-right": `${credits.right}px` };
  return (
    <div ref={place} className="map-view" style={corner as object}>
      {map && (
        <MapContext value={map}>
          {showsMe && <Me />}
          {children}
        </MapContext>
      )}
    </div>
  );
}

export const MapPin = memo(function MapPin({ lat, lng, offset, label, isSelected, ...pin }: MapPinProps) {
  const element = useMarker(lat, lng, "bottom", offset);
  useLayoutEffect(() => {
    element.style.zIndex = isSelected ? "2" : "1";
  }, [element, isSelected]);
  return createPortal(
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityState={{ selected: isSelected }}
      onPress={pin.onPress}
    >
      {pin.children}
    </Pressable>,
    element,
  );
});

/** Where this device is, in a circle as wide as that is uncertain. */
function Me() {
  const [fix, setFix] = useState<Fix | null>(null);
  useEffect(() => {
    const watching = location.watch(ME_PACE, setFix);
    return () => void watching.then((stop) => stop());
  }, []);
  return fix && <MyMark {...fix} />;
}

function MyMark({ lat, lng, accuracyM }: Fix) {
  const map = useContext(MapContext)!;
  const element = useMarker(lat, lng, "center");
  const circle = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const draw = () => {
      const [here, east] = [map.project([lng, lat]), map.project([lng + 0.001, lat])];
      const pixelsPerMeter = (east.x - here.x) / (111.3 * Math.cos((lat * Math.PI) / 180));
      const size = `${2 * (accuracyM ?? 0) * pixelsPerMeter}px`;
      Object.assign(circle.current!.style, { width: size, height: size });
    };
    draw();
    map.on("zoom", draw);
    return () => void map.off("zoom", draw);
  }, [map, lat, lng, accuracyM]);
  return createPortal(
    <div className="map-me">
      <div ref={circle} />
    </div>,
    element,
  );
}

function moveTo(map: LibraryMap, target: MapTarget, duration: number) {
  if ("center" in target && !target.padding) {
    map.flyTo({ center: target.center, zoom: target.zoom, duration });
    return;
  }
  const { bounds, ...options } = fitOf(target);
  map.fitBounds(bounds, { ...options, duration });
}

/** The library moves the element with the map; React only fills it. */
function useMarker(lat: number, lng: number, anchor: "bottom" | "center", offset?: [number, number]) {
  const map = useContext(MapContext)!;
  const [marker] = useState(() => {
    const element = document.createElement("div");
    return new Marker({ element, anchor, subpixelPositioning: true }).setLngLat([lng, lat]);
  });
  const [right = 0, down = 0] = offset ?? [];
  useLayoutEffect(() => {
    marker.setLngLat([lng, lat]).setOffset([right, down]);
  }, [marker, lat, lng, right, down]);
  useLayoutEffect(() => {
    marker.addTo(map);
    return () => void marker.remove();
  }, [map, marker]);
  return marker.getElement();
}

/** A place is a box without size, which may come so near and no nearer. */
function fitOf(target: MapTarget) {
  const { padding } = target;
  if ("bounds" in target) return { bounds: target.bounds, padding, maxZoom: NEAREST };
  const { center, zoom } = target;
  return { bounds: [...center, ...center] as [number, number, number, number], padding, maxZoom: zoom };
}
