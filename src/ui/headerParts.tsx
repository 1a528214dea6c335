import type { NativeStackNavigationOptions } from "expo-router";

/** The phone draws its own. */
export const HEADER_PARTS: NativeStackNavigationOptions = {};
