import { useEffect, useEffectEvent, useRef, useState } from "react";
import { StyleSheet, View } from "react-native";
import Animated, { useAnimatedStyle, useSharedValue, withSpring } from "react-native-reanimated";
import { t } from "../../foundation/i18n";
import { Gradient } from "../../platform/Gradient";
import { location } from "../../platform/location";
import { MapView } from "../../platform/MapView";
import type { MapHandle, MapState, MapTarget } from "../../platform/mapContract";
import { Icon } from "../../ui/Icon";
import { IconButton } from "../../ui/IconButton";
import { Glass } from "../../ui/layout";
import { askIfNeeded } from "../../ui/prompts";
import { ThemedText } from "../../ui/Text";
import { Brand, Radius, Shadow, useTheme } from "../../ui/theme";
import type { Place } from "../map/mapGeometry";
import { useMapLook } from "../map/mapLook";

interface PlacePickerProps {
  /** Where the map opens, before the person is found. */
  near: Place | null;
  /** That is the place, and nobody is looked for. */
  isChosen: boolean;
  onPick: (place: Place) => void;
}

const HEIGHT = 320;
const MY_ZOOM = 15;
const FLIGHT_MS = 500;
const CREDITS = { top: 68, right: 16 };

/** A flag in the middle of a map that moves under it. */
export default function PlacePicker({ near, isChosen, onPick }: PlacePickerProps) {
  const theme = useTheme();
  const [around, setAround] = useState(near);
  const look = useMapLook(around);
  const map = useRef<MapHandle>(null);
  const [start] = useState<MapTarget>(() =>
    near ? { center: [near.lng, near.lat], zoom: 13 } : { center: [0, 20], zoom: 1.5 },
  );
  const lift = useSharedValue(0);
  const lifted = useAnimatedStyle(() => ({
    transform: [{ translateY: -14 * lift.value }, { scale: 1 + 0.08 * lift.value }],
  }));
  const hasFlown = useRef(false);
  const flyTo = (place: Place) => {
    hasFlown.current = true;
    map.current?.move({ center: [place.lng, place.lat], zoom: MY_ZOOM }, FLIGHT_MS);
  };
  const pick = ({ lat, lng }: Place) => {
    setAround({ lat, lng });
    onPick({ lat, lng });
  };
  const pickAndFly = useEffectEvent((place: Place) => {
    pick(place);
    flyTo(place);
  });

  useEffect(() => {
    if (isChosen) return;
    let isOpen = true;
    const find = async () => {
      const { granted } = await askIfNeeded(location.access, location.askAccess);
      if (!granted) return;
      const fix = (await location.lastKnown().catch(() => null)) ?? (await location.current());
      if (isOpen) pickAndFly(fix);
    };
    find().catch(() => {}); // the person moves the map
    return () => {
      isOpen = false;
    };
  }, [isChosen]);

  const endMove = (state: MapState) => {
    lift.value = withSpring(0, { damping: 12 });
    // The map also reports that it has opened: nobody has chosen that place.
    if (state.isByHand || hasFlown.current) pick(state);
  };
  const goToMe = async () => {
    try {
      flyTo(await location.current());
    } catch {
      // The person moves the map.
    }
  };
  return (
    <View style={[styles.frame, { backgroundColor: theme.surface }]}>
      <MapView
        handle={map}
        {...look}
        start={start}
        credits={CREDITS}
        onMoveStart={() => {
          lift.value = withSpring(1, { damping: 14 });
        }}
        onMoveEnd={endMove}
      />
      <View style={styles.middle}>
        <View style={styles.shadow} />
        <Animated.View style={[styles.pin, lifted]}>
          <View style={[styles.head, { ...Shadow.soft, shadowColor: theme.shadow }]}>
            <Gradient colors={[Brand.cyan, "#5B4BFF"]} style={styles.fill}>
              <Icon name="flag" size={20} color="#FFFFFF" />
            </Gradient>
          </View>
          <View style={styles.stem} />
        </Animated.View>
      </View>
      <IconButton
        icon="locate"
        variant="glass"
        accessibilityLabel={t("Go to my location")}
        onPress={() => void goToMe()}
        style={styles.locate}
      />
      <View style={styles.hint}>
        <Glass style={styles.pill}>
          <ThemedText type="caption" style={styles.hintText}>
            {t("Move the map to put the flag on the spot")}
          </ThemedText>
        </Glass>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  frame: { borderRadius: Radius.lg, height: HEIGHT, overflow: "hidden" },
  middle: { left: "50%", pointerEvents: "none", position: "absolute", top: "50%" },
  shadow: {
    backgroundColor: "rgba(0,0,0,0.35)",
    borderRadius: 4,
    height: 5,
    left: -7,
    position: "absolute",
    top: -2,
    width: 14,
  },
  pin: { alignItems: "center", bottom: 0, left: -24, position: "absolute", width: 48 },
  head: { borderColor: "#FFFFFF", borderRadius: 24, borderWidth: 3, height: 48, width: 48 },
  fill: { alignItems: "center", borderRadius: 24, flex: 1, justifyContent: "center", overflow: "hidden" },
  stem: { backgroundColor: "#FFFFFF", height: 12, width: 3 },
  locate: { position: "absolute", right: 12, top: 12 },
  hint: {
    alignItems: "center",
    bottom: 12,
    left: 12,
    pointerEvents: "none",
    position: "absolute",
    right: 12,
  },
  pill: { borderRadius: Radius.pill, paddingHorizontal: 14, paddingVertical: 7 },
  hintText: { textAlign: "center" },
});
