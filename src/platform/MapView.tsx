import {
  Camera,
  type CameraRef,
  Map as LibraryMap,
  type MapProps,
  Marker,
  UserLocation,
} from "@maplibre/maplibre-react-native";
import { memo, useImperativeHandle, useRef, useState } from "react";
import { StyleSheet, View } from "react-native";
import type { MapPinProps, MapViewProps } from "./mapContract";

const COMPASS_BELOW = 44;
const SCALE_BELOW = 88;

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
  const { onPress, onMoveStart, onMoveEnd } = events;
  const camera = useRef<CameraRef>(null);
  const [initialViewState] = useState(start);
  useImperativeHandle(handle, () => ({
    move(target, duration) {
      if ("bounds" in target) {
        const { bounds, padding } = target;
        camera.current?.fitBounds(bounds, { padding, duration });
      } else {
        camera.current?.flyTo({ ...target, duration });
      }
    },
  }));
  return (
    <LibraryMap
      style={StyleSheet.absoluteFill}
      mapStyle={look as MapProps["mapStyle"]}
      logo={false}
      attributionPosition={credits}
      compass
      compassPosition={{ ...credits, top: credits.top + COMPASS_BELOW }}
      scaleBar={showsScale}
      scaleBarPosition={{ ...credits, top: credits.top + SCALE_BELOW }}
      touchPitch={false}
      onPress={onPress}
      onRegionWillChange={onMoveStart}
      onRegionDidChange={({ nativeEvent: { center, zoom, userInteraction } }) =>
        onMoveEnd?.({ lat: center[1], lng: center[0], zoom, isByHand: userInteraction })
      }
    >
      <Camera ref={camera} initialViewState={initialViewState} />
      {showsMe && <UserLocation accuracy heading />}
      {children}
    </LibraryMap>
  );
}

export const MapPin = memo(function MapPin({ id, lat, lng, offset, label, isSelected, ...pin }: MapPinProps) {
  return (
    <Marker
      id={id}
      lngLat={[lng, lat]}
      anchor="bottom"
      offset={offset}
      selected={isSelected}
      onPress={pin.onPress}
    >
      <View
        accessible
        accessibilityRole="button"
        accessibilityLabel={label}
        accessibilityState={{ selected: isSelected }}
        onAccessibilityTap={pin.onPress}
      >
        {pin.children}
      </View>
    </Marker>
  );
});
