import { lazy, type ReactNode, Suspense } from "react";
import { StyleSheet, View } from "react-native";
import { useWaysToChats } from "../chats/goToChat";
import { useLanguageStore } from "../foundation/language";
import { useDesktop } from "../ui/useDesktop";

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
  // The screens keep their place in the tree, or resizing the window would start them anew.
  return (
    <View style={styles.frame}>
      {isFramed && (
        <Suspense key={epoch}>
          <Sidebar />
        </Suspense>
      )}
      <View key="screens" style={styles.screens}>
        {children}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  frame: { flex: 1, flexDirection: "row" },
  screens: { flex: 1 },
});
