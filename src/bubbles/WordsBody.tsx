import { Text } from "react-native";
import type { MessageBodyProps } from "./messageProps";
import { displayText } from "./messageText";
import { useTextStyle } from "./useTextStyle";

/** A message that has nothing to show but what it is: a deleted one, or a kind without a card. */
export function WordsBody({ message: { row }, look, end }: MessageBodyProps) {
  const isDeleted = row.message.deletedAt !== null;
  const style = useTextStyle(isDeleted ? look.meta : look.text);
  return (
    <Text style={[style, isDeleted && { fontStyle: "italic" }]}>
      {displayText(row.message)}
      {end}
    </Text>
  );
}
