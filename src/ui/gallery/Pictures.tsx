/*
 * Draws the gallery's groups for pictures and for empty states. `Pictures` goes through four
 * collections, one wrapping `Row` for each, and hands the entries to `Shown`, which puts the
 * caption under the image. `EmptyStates` stands apart from that and shares only the illustrations.
 */
import { Image } from "expo-image";
import { View } from "react-native";
import { ILLUSTRATIONS, PLAN_COVERS, STICKERS, WALLPAPERS } from "../art";
import { Button } from "../Button";
import { fireConfetti } from "../Confetti";
import { EmptyState } from "../EmptyState";
import type { Picture } from "../pictures";
import { shareText } from "../shareText";
import { ThemedText } from "../Text";
import { Radius, Spacing } from "../theme";
import { Row } from "./Row";

export function Pictures() {
  // A key need only be unique within its own row, as React compares siblings. The illustrations
  // come as a record, so the property name is both key and caption.
  return (
    <>
      <Row>
        {STICKERS.map(({ id, label, source }) => (
          <Shown key={id} name={label} source={source} width={96} height={96} />
        ))}
      </Row>
      <Row>
        {Object.entries(ILLUSTRATIONS).map(([name, source]) => (
          <Shown key={name} name={name} source={source} width={120} height={120} />
        ))}
      </Row>
      <Row>
        {WALLPAPERS.map(({ id, name, source }) => (
          <Shown key={id} name={name} source={source} width={117} height={260} />
        ))}
      </Row>
      <Row>
        {PLAN_COVERS.map(({ id, name, source }) => (
          <Shown key={id} name={name} source={source} width={240} height={135} />
        ))}
      </Row>
    </>
  );
}

interface ShownProps {
  name: string;
  source: Picture;
  /**
   * The box has its size before the picture loads, and `cover` crops what doesn't fit: 240 by 135
   * is 16:9, so a square source loses its top and bottom.
   */
  width: number;
  height: number;
}

function Shown({ name, source, width, height }: ShownProps) {
  return (
    <View style={{ alignItems: "center", gap: Spacing.one }}>
      <Image
        accessibilityLabel={name}
        source={source}
        contentFit="cover"
        style={{ borderRadius: Radius.sm, height, width }}
      />
      <ThemedText type="caption" secondary>
        {name}
      </ThemedText>
    </View>
  );
}

export function EmptyStates() {
  // The first state gets an illustration, a text and a button, the second only an icon and a
  // title.
  return (
    <>
      <EmptyState
        illustration={ILLUSTRATIONS.invites}
        title="Invite your people"
        text="Tolvex is invite-only. Send a one-time link to someone you trust."
        action={<Button title="Share a text" onPress={() => shareText("Come to Tolvex")} />}
      />
      <EmptyState icon="star-outline" title="Nothing starred" />
      <Button title="Confetti" variant="secondary" onPress={fireConfetti} />
    </>
  );
}
