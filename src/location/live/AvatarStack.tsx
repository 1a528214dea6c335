/*
 * Draws a row of overlapping round pictures, with a counter at its end when there are more users
 * than it shows. The circles are placed absolutely and take no room by themselves, so the width is
 * worked out beforehand and set on the parent.
 */
import { StyleSheet, Text, View } from "react-native";
import type { User } from "../../db/peopleQueries";
import { Avatar } from "../../ui/Avatar";
import { Fonts, useTheme } from "../../ui/theme";

export type Face = Pick<User, "id" | "displayName" | "avatarBlobId">;

interface AvatarStackProps {
  users: Face[];
  /** Of each picture, without the ring around it. */
  size: number;
}

const MOST_FACES = 3;
const RING = 2;

/** Up to three faces that overlap, and how many more there are. */
export function AvatarStack({ users, size }: AvatarStackProps) {
  const theme = useTheme();
  const shown = users.slice(0, MOST_FACES);
  const rest = users.length - shown.length;
  const step = Math.round(size * 0.62);
  // The border lies inside the box, so a picture of 20 needs a circle of 24.
  const face = size + 2 * RING;
  const circle = { borderRadius: face / 2, height: face, width: face, borderColor: theme.background };
  // With size 20 the step is 12. Three users take 24 + 12 * 2 = 48. Five show three faces and a
  // +2, which starts at 36 and ends at 24 + 12 * 3 = 60.
  const width = face + step * (shown.length - (rest > 0 ? 0 : 1));
  return (
    <View aria-hidden style={{ height: face, width }}>
      {shown.map((user, place) => (
        <View
          key={user.id}
          style={[styles.face, circle, { backgroundColor: theme.background, left: place * step }]}
        >
          <Avatar id={user.id} name={user.displayName} avatarBlobId={user.avatarBlobId} size={size} />
        </View>
      ))}
      {rest > 0 && (
        <View style={[styles.face, circle, { backgroundColor: theme.accent, left: shown.length * step }]}>
          <Text
            allowFontScaling={false}
            style={[styles.rest, { color: theme.onAccent, fontSize: size * 0.36 }]}
          >{`+${rest}`}</Text>
        </View>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  face: { alignItems: "center", borderWidth: RING, justifyContent: "center", position: "absolute", top: 0 },
  rest: { fontFamily: Fonts.bold },
});
