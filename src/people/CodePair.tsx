import { StyleSheet, View } from "react-native";
import Animated, { ZoomIn } from "react-native-reanimated";
import type { User } from "../db/peopleQueries";
import { Avatar } from "../ui/Avatar";
import { Icon } from "../ui/Icon";
import { useTheme } from "../ui/theme";

type Person = Pick<User, "id" | "displayName" | "avatarBlobId">;

interface CodePairProps {
  me: Person | null;
  contact: Person | undefined;
  isVerified: boolean;
}

const AVATAR = 64;
const BADGE = 34;

/** The two people, and between them how sure they can be of each other. */
export function CodePair({ me, contact, isVerified }: CodePairProps) {
  const theme = useTheme();
  return (
    <View style={styles.pair}>
      {me && <Face {...me} />}
      <Animated.View
        key={isVerified ? "verified" : "open"}
        entering={ZoomIn.duration(220)}
        style={[
          styles.badge,
          {
            backgroundColor: isVerified ? theme.success : theme.accent,
            borderColor: theme.background,
          },
        ]}
      >
        <Icon name={isVerified ? "shield-checkmark" : "lock-closed"} size={15} color="#FFFFFF" />
      </Animated.View>
      {contact && <Face {...contact} />}
    </View>
  );
}

function Face({ id, displayName, avatarBlobId }: Person) {
  return <Avatar id={id} name={displayName} size={AVATAR} avatarBlobId={avatarBlobId} />;
}

const styles = StyleSheet.create({
  pair: { alignItems: "center", flexDirection: "row", justifyContent: "center" },
  badge: {
    alignItems: "center",
    borderRadius: BADGE / 2,
    borderWidth: 3,
    height: BADGE,
    justifyContent: "center",
    marginHorizontal: -8,
    width: BADGE,
    zIndex: 1,
  },
});
