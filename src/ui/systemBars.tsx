import { useIsFocused } from "expo-router/react-navigation";
import { useEffect, useState } from "react";
import { StatusBar } from "react-native";
import type { BarStyle } from "../platform/contracts";
import { holdBarStyle, releaseBarStyle, updateBarStyle } from "./barStyles";

/** Holds the look of the navigation bar while it is mounted. */
export function NavigationBarStyle({ style }: { style: BarStyle }) {
  const [request] = useState({ style });

  useEffect(() => {
    holdBarStyle(request);
    return () => releaseBarStyle(request);
  }, [request]);

  useEffect(() => {
    if (request.style === style) return;
    request.style = style;
    updateBarStyle();
  }, [request, style]);

  return null;
}

/** For screens that are dark in either scheme. They stay mounted under the next one, which may be light. */
export function LightSystemBars() {
  if (!useIsFocused()) return null;
  return (
    <>
      <StatusBar barStyle="light-content" />
      <NavigationBarStyle style="light" />
    </>
  );
}
