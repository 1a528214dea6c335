import { NavigationBar as SystemBar } from "expo-navigation-bar";
import type { NavigationBar } from "./contracts";

export const navigationBar: NavigationBar = { setStyle: (style) => SystemBar.setStyle(style) };
