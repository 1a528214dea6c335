import { type ComponentRef, useRef } from "react";
import { Image, StyleSheet, View } from "react-native";
import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import type { MadePicture } from "./fileContracts";
import { viewCamera } from "./viewCamera";

interface Sheet {
  picture: MadePicture;
  onTaken: (jpeg: string | null) => void;
}

const sheets = createStore<readonly Sheet[]>(() => []);
/** While the app is in the background, for example, nothing is drawn. */
const LONGEST_MS = 5000;

/**
 * Android turns the transparent parts of a picture black when it makes a JPEG of it, and dark letters on them vanish.
 * What is drawn on white can be photographed. Null where that can't be done now.
 */
export function laidOnWhite(picture: MadePicture): Promise<string | null> {
  return new Promise((resolve) => {
    const sheet: Sheet = {
      picture,
      onTaken(jpeg) {
        clearTimeout(limit);
        sheets.setState(
          sheets.getState().filter((other) => other !== sheet),
          true,
        );
        resolve(jpeg);
      },
    };
    const limit = setTimeout(() => sheet.onTaken(null), LONGEST_MS);
    sheets.setState([...sheets.getState(), sheet], true);
  });
}

/** Once, among the screens. Nobody sees it. */
export function WhitePaper() {
  const sheet = useStore(sheets, ([first]) => first);
  return sheet ? <Page key={sheet.picture.uri} {...sheet} /> : null;
}

function Page({ picture: { uri, width, height }, onTaken }: Sheet) {
  const page = useRef<ComponentRef<typeof View>>(null);
  const take = () => viewCamera.take(page.current).then(onTaken, () => onTaken(null));
  const size = { height: height / viewCamera.pixelsPerPoint, width: width / viewCamera.pixelsPerPoint };
  return (
    <View aria-hidden style={styles.unseen}>
      <View ref={page} collapsable={false} style={[styles.paper, size]}>
        <Image
          source={{ uri }}
          fadeDuration={0}
          resizeMode="stretch"
          onLoad={take}
          onError={() => onTaken(null)}
          style={size}
        />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  unseen: { ...StyleSheet.absoluteFill, opacity: 0, overflow: "hidden", pointerEvents: "none" },
  paper: { backgroundColor: "#FFFFFF" },
});
