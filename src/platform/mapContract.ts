import type { ReactElement, ReactNode, Ref } from "react";

/** Longitude first, as maps have it. */
export type MapPoint = [number, number];
/** West, south, east, north. */
export type MapBounds = [number, number, number, number];

/** What panels cover of the map, in points. */
export interface MapPadding {
  top: number;
  right: number;
  bottom: number;
  left: number;
}

export type MapTarget = ({ center: MapPoint; zoom: number } | { bounds: MapBounds }) & {
  padding?: MapPadding;
};

export interface MapHandle {
  move(target: MapTarget, durationMs: number): void;
}

export interface MapState {
  lat: number;
  lng: number;
  zoom: number;
  /** Moved by fingers or a mouse, not by the app. */
  isByHand: boolean;
}

export interface MapViewProps {
  handle: Ref<MapHandle>;
  /** A document of the style specification. */
  look: object;
  showsScale?: boolean;
  /** Where it opens; later values change nothing. */
  start: MapTarget;
  /** Marks where this device is, which must be allowed already. */
  showsMe?: boolean;
  /** Where the credits stand, from the top right corner. The compass is below them. */
  credits: { top: number; right: number };
  /** Apart from any pin. */
  onPress?: () => void;
  onMoveStart?: () => void;
  onMoveEnd?: (state: MapState) => void;
  /** Pins. */
  children?: ReactNode;
}

/** Its foot stands on the place. */
export interface MapPinProps {
  id: string;
  lat: number;
  lng: number;
  /** To the right and down, in points. */
  offset?: MapPoint;
  /** For screen readers. */
  label: string;
  isSelected?: boolean;
  onPress: () => void;
  children: ReactElement;
}
