/*
 * Lays out the making of a moment according to the composer's stage: "pick" offers the choice,
 * "text" shows a field for words, and "photo" shows the picture with a panel for its caption. The
 * state comes from useComposer and is handed down whole, so the parts below change it through its
 * setters. Panel is keyed by the stage, so it starts afresh and slides in again when that changes.
 */
import { Image } from "expo-image";
import { LinearGradient } from "expo-linear-gradient";
import { ScrollView, StyleSheet, View } from "react-native";
import Animated, { FadeIn } from "react-native-reanimated";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { t } from "../foundation/i18n";
import { Gradient } from "../platform/Gradient";
import { IconButton } from "../ui/IconButton";
import { KeyboardSpacer } from "../ui/keyboard";
import { LightSystemBars } from "../ui/systemBars";
import { Brand, Spacing } from "../ui/theme";
import { useBack } from "../ui/useBack";
import { backgroundOf } from "./backgrounds";
import { Panel } from "./compose/Panel";
import { PickStage } from "./compose/PickStage";
import { type MomentComposer, useComposer } from "./compose/useComposer";
import { WordsField } from "./compose/WordsField";

/** Where a moment is made: a photo, or a few words on a coloured ground. */
export function NewMomentScreen() {
  const composer = useComposer();
  const { top } = useSafeAreaInsets();
  // The back gesture or button does the same as the close button, and the composer decides what
  // going back means at each stage.
  useBack(composer.goBack);
  return (
    <View style={styles.screen}>
      <LightSystemBars />
      <Backdrop {...composer} />
      <View style={[styles.bar, { paddingTop: top + Spacing.two }]}>
        <IconButton icon="close" variant="glass" accessibilityLabel={t("Close")} onPress={composer.goBack} />
        {composer.stage === "photo" && (
          <IconButton
            icon="images-outline"
            variant="glass"
            accessibilityLabel={t("Choose another photo")}
            onPress={() => void composer.pick("library")}
          />
        )}
      </View>
      {composer.stage === "pick" ? (
        <PickStage composer={composer} />
      ) : (
        // Large letters need more room than a phone has that lies on its side.
        <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.page}>
          {composer.stage === "text" && <WordsField value={composer.text} onChangeText={composer.setText} />}
          <Panel key={composer.stage} composer={composer} />
        </ScrollView>
      )}
      <KeyboardSpacer />
    </View>
  );
}

/**
 * The stage is asked before the photo, so a photo still held by the composer does not show behind
 * words. In the photo stage without a photo, the dark gradient fills in.
 */
function Backdrop({ stage, photo, background }: MomentComposer) {
  if (stage === "text") return <Gradient colors={backgroundOf(background)} style={StyleSheet.absoluteFill} />;
  if (stage === "pick" || !photo) {
    return <LinearGradient colors={["#161C38", Brand.night]} style={StyleSheet.absoluteFill} />;
  }
  // The key makes another photo a new view. An entering animation plays only when a view is
  // mounted, so without the key a second choice would replace the first without fading in.
  return (
    <Animated.View key={photo.uri} entering={FadeIn.duration(250)} style={StyleSheet.absoluteFill}>
      <Image
        source={photo.uri}
        accessibilityLabel={t("Photo")}
        contentFit="cover"
        cachePolicy="memory"
        style={StyleSheet.absoluteFill}
      />
      <LinearGradient
        colors={["rgba(0,0,0,0.55)", "rgba(0,0,0,0)", "rgba(0,0,0,0)", "rgba(0,0,0,0.7)"]}
        locations={[0, 0.2, 0.6, 1]}
        style={StyleSheet.absoluteFill}
      />
    </Animated.View>
  );
}

/**
 * The bar comes before the scrolling page in the tree, and its zIndex keeps it on top, where it
 * can be pressed. The page grows to the full height and pushes its content to the bottom; content
 * taller than that scrolls.
 */
const styles = StyleSheet.create({
  screen: { backgroundColor: Brand.night, flex: 1 },
  page: { flexGrow: 1, justifyContent: "flex-end" },
  bar: {
    flexDirection: "row",
    justifyContent: "space-between",
    left: 0,
    paddingHorizontal: Spacing.three,
    position: "absolute",
    right: 0,
    top: 0,
    zIndex: 1,
  },
});
