/*
 * Builds a row of tiles that scrolls sideways: one's own first, then one for each other person
 * with moments to show. The groups come from a live query that runs again when moments or their
 * seals change, and the people come in from the parent. OwnTile and FriendTile choose the words,
 * the look and where a press leads, and Tile draws them all alike. A press ends either in the
 * viewer or on the screen where a moment is made.
 */
import { router } from "expo-router";
import { memo, type ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import Animated, { FadeInRight } from "react-native-reanimated";
import { useDbQuery } from "../db/liveQuery";
import type { User } from "../db/peopleQueries";
import { t } from "../foundation/i18n";
import { FittingText } from "../platform/FittingText";
import { Avatar } from "../ui/Avatar";
import { EdgeScroll } from "../ui/EdgeScroll";
import { Icon } from "../ui/Icon";
import { PressableScale } from "../ui/PressableScale";
import { ThemedText, TypeScale } from "../ui/Text";
import { Fonts, Spacing, useTheme } from "../ui/theme";
import { MomentRing, RING_WIDTH } from "./MomentRing";
import { type MomentGroup, shownMomentGroups } from "./shownMoments";

interface MomentsStripProps {
  /** Empty while nobody is signed in. */
  meId: string;
  /**
   * Gives names, pictures and who is blocked. The component is memoised, so a parent that makes a
   * new map on each render would draw the strip each time.
   */
  usersById: ReadonlyMap<string, User>;
}

/**
 * Shared by both kinds of tile, and the place of the add button is worked out from it as well.
 */
const AVATAR_SIZE = 60;

/** Above the chats: who shares something today. It is not drawn anew with them. */
export const MomentsStrip = memo(function MomentsStrip({ meId, usersById }: MomentsStripProps) {
  const theme = useTheme();
  const groups = useDbQuery((db) => shownMomentGroups(db, meId), [meId], ["moments", "moment_seals"]);
  // One's own group is left out because OwnTile stands for it. Somebody who is not in the map does
  // not count as blocked: the tile stays and is called "Someone".
  const others = groups.filter(({ userId }) => userId !== meId && !usersById.get(userId)?.blocked);
  return (
    <EdgeScroll
      inset={0}
      style={[styles.strip, { borderColor: theme.border }]}
      contentContainerStyle={styles.tiles}
    >
      <OwnTile
        userId={meId}
        user={usersById.get(meId)}
        hasMoments={groups.some(({ userId }) => userId === meId)}
      />
      {others.map((group, place) => (
        <Animated.View
          key={group.userId}
          entering={FadeInRight.delay(40 * place)
            .springify()
            .damping(16)}
        >
          <FriendTile group={group} user={usersById.get(group.userId)} />
        </Animated.View>
      ))}
    </EdgeScroll>
  );
});

const makeOne = () => router.navigate("/moments/new");
/**
 * The viewer reads this id back from its route parameters.
 */
const watch = (userId: string) => router.navigate({ pathname: "/moments/[userId]", params: { userId } });

interface OwnTileProps {
  userId: string;
  user: User | undefined;
  hasMoments: boolean;
}

/**
 * With nothing shared yet, a press makes a moment. Once there is one, a press plays it, and a long
 * press or the small add button makes another. The ring gets a fixed false for seen, so one's own
 * keeps shining after it has been watched.
 */
function OwnTile({ userId, user, hasMoments }: OwnTileProps) {
  const theme = useTheme();
  return (
    <View>
      <Tile
        label={hasMoments ? t("You") : t("Add yours")}
        spoken={hasMoments ? t("Your Moment") : t("Share a Moment")}
        look={{ color: theme.textSecondary }}
        onPress={hasMoments ? () => watch(userId) : makeOne}
        onLongPress={makeOne}
      >
        {hasMoments ? (
          <MomentRing user={user} userId={userId} seen={false} size={AVATAR_SIZE} />
        ) : (
          <Avatar
            id={userId}
            name={user?.displayName ?? "?"}
            size={AVATAR_SIZE}
            avatarBlobId={user?.avatarBlobId}
            style={styles.bare}
          />
        )}
      </Tile>
      <PressableScale
        accessibilityRole="button"
        accessibilityLabel={t("Share a new Moment")}
        haptic="selection"
        hitSlop={ADD_MARGIN}
        scaleTo={0.9}
        onPress={makeOne}
        style={[styles.add, { backgroundColor: theme.accent, borderColor: theme.background }]}
      >
        <Icon name="add" size={15} color={theme.onAccent} />
      </PressableScale>
    </View>
  );
}

/**
 * The ring is green when at least one moment for close friends has not been viewed. One already
 * viewed does not count, even while others in the group are still new.
 */
function FriendTile({
  group: { userId, moments, seen },
  user,
}: {
  group: MomentGroup;
  user: User | undefined;
}) {
  const theme = useTheme();
  // The tile has room for the first word only, so "First Last" is written as "First", while screen
  // readers get the whole name.
  const name = user?.displayName ?? t("Someone");
  return (
    <Tile
      isName
      label={name.split(" ", 1)[0]}
      spoken={t("{value}'s Moment", { value: name })}
      look={seen ? { color: theme.textTertiary } : { color: theme.text, fontFamily: Fonts.semibold }}
      onPress={() => watch(userId)}
    >
      <MomentRing
        user={user}
        userId={userId}
        seen={seen}
        close={moments.some(({ audience, viewed }) => audience === "close" && !viewed)}
        size={AVATAR_SIZE}
      />
    </Tile>
  );
}

interface TileProps {
  label: string;
  /** Then it is cut when it is too long; other words are written smaller. */
  isName?: boolean;
  /** For screen readers. */
  spoken: string;
  /**
   * Comes last in the style list, so its colour and font win over those of the caption.
   */
  look: { color: string; fontFamily?: string };
  onPress: () => void;
  onLongPress?: () => void;
  children: ReactNode;
}

/**
 * What is left in press are the two press handlers, passed on as they are. The words below the
 * picture are chosen for the eye; the button is announced by spoken instead.
 */
function Tile({ label, isName = false, spoken, look, children, ...press }: TileProps) {
  return (
    <PressableScale
      accessibilityRole="button"
      accessibilityLabel={spoken}
      haptic="selection"
      scaleTo={0.94}
      {...press}
      style={styles.tile}
    >
      {children}
      {isName ? (
        <ThemedText type="caption" numberOfLines={1} style={[styles.name, look]}>
          {label}
        </ThemedText>
      ) : (
        <FittingText minimumFontScale={0.6} style={[TypeScale.caption, styles.name, look]}>
          {label}
        </FittingText>
      )}
    </PressableScale>
  );
}

/**
 * The ring is 60 + 4 * 2 = 68 wide, which leaves 2 free on each side. A larger picture needs a
 * wider tile.
 */
const TILE_WIDTH = 72;
/**
 * With the margins below, the area that takes a finger is 10 + 22 + 16 = 48 in both directions.
 */
const ADD_SIZE = 22;
/** Room for a finger, most of it away from the picture: that has a press of its own. */
const ADD_MARGIN = { bottom: 16, left: 10, right: 16, top: 10 };

/**
 * The bare picture has no ring, so a margin of 4 all round brings it to the same 68. The label
 * then keeps its height when the first moment appears. The add button starts at 60 + 8 - 22 = 46,
 * so its lower edge meets that of the ring at 68 in both cases.
 */
const styles = StyleSheet.create({
  strip: { borderBottomWidth: StyleSheet.hairlineWidth },
  tiles: { gap: Spacing.one, paddingHorizontal: 12, paddingVertical: Spacing.two },
  tile: { alignItems: "center", gap: Spacing.one, width: TILE_WIDTH },
  bare: { margin: 2 * RING_WIDTH },
  name: { maxWidth: TILE_WIDTH, textAlign: "center" },
  add: {
    alignItems: "center",
    borderRadius: ADD_SIZE / 2,
    borderWidth: 2,
    height: ADD_SIZE,
    justifyContent: "center",
    position: "absolute",
    right: 4,
    top: AVATAR_SIZE + 4 * RING_WIDTH - ADD_SIZE,
    width: ADD_SIZE,
  },
});
