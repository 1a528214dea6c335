/*
 * Shows the segmented controls, cards, toggles and loading placeholders, with enough local state
 * for them to react. Each control gets its value from here and hands the new one back through its
 * callback, so without the setter it would stay as it is. The two disabled toggles have fixed
 * values and no callback.
 */
import { useState } from "react";
import { View } from "react-native";
import { Card } from "../controls/Card";
import { Segmented } from "../controls/Segmented";
import { Skeleton, SkeletonRow } from "../controls/Skeleton";
import { Toggle } from "../controls/Toggle";
import { ThemedText } from "../Text";
import { Spacing } from "../theme";
import { Row } from "./Row";

/**
 * With counts, one of them zero, to show how an empty view looks beside the others.
 */
const VIEWS = [
  { id: "media", label: "Media", count: 12 },
  { id: "files", label: "Files", count: 0 },
  { id: "links", label: "Links", count: 3 },
];
/**
 * The same control without counts and with longer labels.
 */
const LEVELS = [
  { id: "all", label: "All messages" },
  { id: "mentions", label: "Mentions only" },
  { id: "none", label: "Nothing" },
];

export function Controls() {
  // Has to be the `id` of an entry in `VIEWS`, as `level` has to be one in `LEVELS`.
  const [view, setView] = useState("media");
  const [level, setLevel] = useState("all");
  // Shared by "Read receipts" and "Own colour": switching one switches the other.
  const [isOn, setOn] = useState(true);
  const [taps, setTaps] = useState(0);
  return (
    <>
      <Segmented options={VIEWS} value={view} onChange={setView} style={{ marginHorizontal: 0 }} />
      <Segmented options={LEVELS} value={level} onChange={setLevel} style={{ margin: 0 }} />
      <Card>
        <View style={{ alignItems: "center", flexDirection: "row", gap: Spacing.three }}>
          <View style={{ flex: 1 }}>
            <ThemedText type="bodyStrong">Read receipts</ThemedText>
            <ThemedText type="small" secondary>
              Others see when you have read their messages, and you see the same of them.
            </ThemedText>
          </View>
          <Toggle accessibilityLabel="Read receipts" value={isOn} onValueChange={setOn} />
        </View>
      </Card>
      <Card onPress={() => setTaps(taps + 1)}>
        <ThemedText>A card that was pressed {taps} times</ThemedText>
      </Card>
      <Row>
        <Toggle accessibilityLabel="On, disabled" value disabled />
        <Toggle accessibilityLabel="Off, disabled" value={false} disabled />
        <Toggle accessibilityLabel="Own colour" value={isOn} onValueChange={setOn} thumbColor="#FFC857" />
      </Row>
      <Card padded={false}>
        <SkeletonRow />
        <SkeletonRow />
      </Card>
      <Skeleton width="100%" height={120} radius={20} />
    </>
  );
}
