/*
 * Checks a message's content against the location schema and draws it as a card. A press hands
 * latitude, longitude and title to `openInMaps`, while a long press goes to the row's own handler.
 * Content that doesn't parse goes with all its props to `WordsBody`, so nothing after that return
 * has to deal with a missing place.
 */
import { useMemo } from "react";
import { StyleSheet, View } from "react-native";
import { t } from "../../foundation/i18n";
import { openInMaps } from "../../links/openInMaps";
import { LocationContent } from "../../model/content";
import { Gradient } from "../../platform/Gradient";
import { ROW_FOCUS } from "../../platform/RowKeys";
import { Icon } from "../../ui/Icon";
import { PressableScale } from "../../ui/PressableScale";
import { CardHead } from "../CardHead";
import type { MessageBodyProps } from "../messageProps";
import { LONG_PRESS_MS } from "../rowRules";
import { useCardWidth } from "../useCardWidth";
import { WordsBody } from "../WordsBody";

/** A place that somebody sent. A touch shows it in the device's maps. */
export function LocationCard(props: MessageBodyProps) {
  const { look, message } = props;
  const { row, onLongPress } = message;
  const { content } = row.message;
  // `safeParse` doesn't throw on content that doesn't fit: `data` is then undefined, which leads
  // to the words below.
  const place = useMemo(() => LocationContent.safeParse(content).data, [content]);
  const minWidth = useCardWidth();
  // Must stay after the hooks: a return before them would change their number from one render to
  // another.
  if (!place) return <WordsBody {...props} />;
  const { lat, lng } = place;
  // With `||`, an empty label gets the general title as well.
  const title = place.label || t("Shared location");
  // Rounded for the words on the card only: 40.41678 reads 40.4168, but the maps get the full
  // number.
  const position = { value: lat.toFixed(4), value2: lng.toFixed(4) };
  return (
    <PressableScale
      {...ROW_FOCUS}
      accessibilityRole="button"
      delayLongPress={LONG_PRESS_MS}
      onLongPress={() => onLongPress(row)}
      onPress={() => openInMaps(lat, lng, title)}
      scaleTo={0.98}
      style={[styles.card, { minWidth }]}
    >
      <CardHead
        picture={
          <View style={styles.tile}>
            <Gradient colors={["#12C2E9", "#5B4BFF"]} style={styles.fill}>
              <Icon name="location" size={22} color="#FFFFFF" />
            </Gradient>
          </View>
        }
        title={title}
        detail={t("{value}, {value2} · Open in Maps", position)}
        look={look}
      />
    </PressableScale>
  );
}

const styles = StyleSheet.create({
  card: { paddingVertical: 2 },
  tile: { borderRadius: 12, height: 44, overflow: "hidden", width: 44 },
  fill: { alignItems: "center", flex: 1, justifyContent: "center" },
});
