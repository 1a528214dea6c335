import { useSegments } from "expo-router";
import { lazy, type ReactNode, Suspense } from "react";
import { StyleSheet, View } from "react-native";
import { useLanguageStore } from "../foundation/language";
import { useWaysToChats } from "../links/goToChat";
import { InertView } from "../platform/InertView";
import { useDesktop } from "../ui/useDesktop";
import { isFullScreen } from "./routes";

const Sidebar = lazy(() => import("./Sidebar"));

interface DesktopFrameProps {
  signedIn: boolean;
  /** The screens. */
  children: ReactNode;
}

/** On wide windows the chats stay in sight beside the open screen. */
export function DesktopFrame({ signedIn, children }: DesktopFrameProps) {
  const isFramed = useDesktop() && signedIn;
  useWaysToChats(isFramed);
  const epoch = useLanguageStore((language) => language.epoch);
  const isCovered = isFullScreen(useSegments());
  // The screens keep their place in the tree, or resizing the window would start them anew.
  return (
    <View style={styles.frame}>
      {isFramed && (
        <InertView isInert={isCovered} style={styles.side}>
          <Suspense key={epoch}>
            <Sidebar />
          </Suspense>
        </InertView>
      )}
      <View key="screens" style={isCovered ? StyleSheet.absoluteFill : styles.screens}>
        {children}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  frame: { flex: 1, flexDirection: "row" },
  side: { flexDirection: "row" },
  screens: { flex: 1 },
});
