/*
 * Fills the screen with one moment and moves through a reel of them by time, taps or keys. The
 * user id in the route goes to useReel, which hands out the current moment and the functions that
 * change it. A live query adds its counts, useMomentActions what can be done with it, and
 * usePlayback its position, with advance as what happens at the end. Playback counts as ready once
 * Stages has reported the moment's id, and is paused while a finger holds it or a sheet covers it.
 */
import { eq } from "drizzle-orm";
import { LinearGradient } from "expo-linear-gradient";
import { useLocalSearchParams } from "expo-router";
import { useEffectEvent, useLayoutEffect, useState } from "react";
import { StyleSheet, View } from "react-native";
import { GestureDetector } from "react-native-gesture-handler";
import Animated from "react-native-reanimated";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { useAuthStore } from "../auth/authStore";
import { useDbQuery } from "../db/liveQuery";
import { moments } from "../db/schema/places";
import { useUsersById } from "../db/useUsersById";
import { t } from "../foundation/i18n";
import { EmojiPickerSheet } from "../ui/emoji/EmojiPickerSheet";
import { useBottomSpace } from "../ui/layout";
import { LightSystemBars } from "../ui/systemBars";
import { TapPause } from "../ui/TapPause";
import { ThemedText } from "../ui/Text";
import { Spacing } from "../ui/theme";
import { useBack } from "../ui/useBack";
import { useLeavePage } from "../ui/useLeavePage";
import { usePageKeys } from "../ui/usePageKeys";
import { useSwipeDown } from "../ui/useSwipeDown";
import { Burst } from "./viewer/Burst";
import { AudiencePill, ReplyPill } from "./viewer/Footer";
import { Reactions } from "./viewer/Reactions";
import { Stages } from "./viewer/Stages";
import { TapZones } from "./viewer/TapZones";
import { useMomentActions } from "./viewer/useMomentActions";
import { usePlayback } from "./viewer/usePlayback";
import { useReel } from "./viewer/useReel";
import { ViewerHeader } from "./viewer/ViewerHeader";
import { ViewersSheet } from "./viewer/ViewersSheet";

/** Plays the moments of one person after the other. */
export function MomentViewer() {
  // Says only where the reel begins. What is drawn further down goes by reel.userId, which can
  // move on to somebody else.
  const { userId } = useLocalSearchParams<{ userId: string }>();
  const meId = useAuthStore(({ me }) => me?.id ?? "");
  const usersById = useUsersById();
  const leave = useLeavePage();
  const { reel, current, ahead, advance, goBack, drop } = useReel({ userId, meId, usersById, leave });
  // Undefined when the table has no row for the current moment. The counts then fall back to 0 and
  // the reaction to null, and useGone takes it as the sign to drop the moment.
  const live = useLiveCounts(current?.id);
  const actions = useMomentActions({
    ...{ moment: current, meId, myReaction: live?.myReaction ?? null },
    onDropped: drop,
  });
  // The id is passed only while there is a moment to show but no row for it; null the rest of the
  // time keeps the effect idle.
  useGone(current && !live ? current.id : null, (momentId) => {
    actions.uncover(); // or a reaction would go to the next one
    drop(momentId);
  });
  const [isHeld, setHeld] = useState(false);
  // Ids are added and not taken out again, so a moment that has reported once is ready at once
  // when somebody goes back to it. One that reports before its turn need not wait either. The
  // setter returns the same set for a known id, which spares a render.
  const [readyIds, setReadyIds] = useState<ReadonlySet<string>>(new Set());
  const { position, restart } = usePlayback({
    ...{ momentId: current?.id, index: reel.index, onEnd: advance },
    isReady: current !== undefined && readyIds.has(current.id),
    isPaused: isHeld || actions.cover !== null,
  });
  // Taps and keys share this. When goBack reports that it did not move, as it may at the start of
  // the reel, the current moment is restarted instead.
  const previous = () => {
    if (!goBack()) restart();
  };
  useBack(leave);
  usePageKeys({ onPrevious: previous, onNext: advance });
  // The two belong together: pan goes to the detector around the page, and following is the style
  // that moves the page with the finger.
  const { pan, following } = useSwipeDown(leave);
  const { top } = useSafeAreaInsets();
  const bottom = useBottomSpace();

  // Looked up by the reel's person and not by the route's, so that header, name and own or foreign
  // footer change together when the reel reaches the next person. May be undefined, and the reply
  // pill then says "them".
  const user = usersById.get(reel.userId);
  const isOwn = reel.userId === meId;
  return (
    <View style={styles.screen}>
      <LightSystemBars />
      {current && (
        <GestureDetector gesture={pan}>
          <Animated.View style={[styles.page, following]}>
            <Stages
              current={current}
              ahead={ahead}
              onReady={(id) => setReadyIds((ids) => (ids.has(id) ? ids : new Set(ids).add(id)))}
            />
            <Shades isLight={!current.blobId} />
            <TapZones onPrevious={previous} onNext={advance} onHold={setHeld} />
            <View style={[styles.controls, { paddingBottom: bottom, paddingTop: top + Spacing.two }]}>
              <ViewerHeader
                {...{ moment: current, user, isOwn, position }}
                index={reel.index}
                count={reel.moments.length}
                onDelete={() => void actions.remove()}
                onClose={leave}
              />
              <View style={styles.foot}>
                {current.caption ? (
                  // Only views let touches through on Android.
                  <View style={styles.untouched}>
                    <ThemedText style={styles.caption}>{current.caption}</ThemedText>
                  </View>
                ) : null}
                {isOwn ? (
                  <AudiencePill
                    viewCount={live?.viewCount ?? 0}
                    reactionCount={live?.reactionCount ?? 0}
                    onPress={() => void actions.openViewers()}
                  />
                ) : (
                  <View style={styles.answers}>
                    <Reactions
                      value={live?.myReaction ?? null}
                      onReact={(emoji) => void actions.react(emoji)}
                      onMore={actions.pickEmoji}
                    />
                    <ReplyPill
                      name={user?.displayName.split(" ", 1)[0] ?? t("them")}
                      onPress={() => void actions.reply()}
                    />
                    <TapPause order={current.id} />
                  </View>
                )}
              </View>
            </View>
            {actions.burst && (
              <Burst key={actions.burst.key} emoji={actions.burst.emoji} onEnd={actions.endBurst} />
            )}
          </Animated.View>
        </GestureDetector>
      )}
      <ViewersSheet
        visible={actions.cover === "viewers"}
        viewers={actions.viewers}
        usersById={usersById}
        onClose={actions.uncover}
      />
      <EmojiPickerSheet
        visible={actions.cover === "emoji"}
        title={t("React to this Moment")}
        selected={live?.myReaction ? [live.myReaction] : undefined}
        onPick={(emoji) => {
          // The sheet is closed first and the reaction is not waited for, so the sheet does not
          // stay open while that is under way. With the cover gone, playback is no longer paused
          // by it.
          actions.uncover();
          void actions.react(emoji);
        }}
        onClose={actions.uncover}
      />
    </View>
  );
}

/**
 * Follows the one row of a moment and runs again when the id or the moments table changes. The
 * default stands in while there is no current moment, because a hook has to be called on every
 * render.
 */
function useLiveCounts(momentId = "") {
  return useDbQuery(
    (db) => {
      // Only what can change while somebody watches is read here; caption and picture come with
      // the current moment from the reel.
      const { viewCount, reactionCount, myReaction } = moments;
      const isIt = eq(moments.id, momentId);
      return db.select({ viewCount, reactionCount, myReaction }).from(moments).where(isIt).get();
    },
    [momentId],
    ["moments"],
  );
}

/** Its maker has deleted it, or its day is over: whoever is looking at it, or goes back to it, sees it no longer. */
function useGone(momentId: string | null, drop: (momentId: string) => void) {
  // The callback is a new function on every render. As an effect event it is read fresh when
  // called, yet stays out of the dependencies, so the effect runs for a new id and not for each
  // render.
  const dropNow = useEffectEvent(drop);
  // A layout effect runs before the screen is painted, so the drop is asked for before a frame
  // without counts can be seen. With an ordinary effect such a frame could flash up.
  useLayoutEffect(() => {
    if (momentId) dropNow(momentId);
  }, [momentId]);
}

/** Keep what is written at both ends readable on any picture; colours need less of it. */
function Shades({ isLight }: { isLight: boolean }) {
  // Strength of the black at the top and bottom edge; light is for moments without a picture. Over
  // a picture it goes from 0.5 at the top to nothing at a fifth of the height, stays clear until
  // 0.68, and grows to 0.6 at the bottom.
  const [top, bottom] = isLight ? [0.28, 0.3] : [0.5, 0.6];
  return (
    <LinearGradient
      colors={[`rgba(0,0,0,${top})`, "rgba(0,0,0,0)", "rgba(0,0,0,0)", `rgba(0,0,0,${bottom})`]}
      locations={[0, 0.2, 0.68, 1]}
      style={[StyleSheet.absoluteFill, styles.untouched]}
    />
  );
}

/**
 * The controls lie over the whole page and so over the tap zones. With "box-none" they and the
 * groups in them let touches on their empty parts through, while the buttons inside still get
 * theirs. Without it, taps beside a button would no longer change the moment.
 */
const styles = StyleSheet.create({
  screen: { backgroundColor: "#000000", flex: 1 },
  page: { flex: 1, overflow: "hidden", willChange: "transform" },
  untouched: { pointerEvents: "none" },
  controls: {
    alignSelf: "center",
    flex: 1,
    justifyContent: "space-between",
    maxWidth: 520,
    paddingHorizontal: Spacing.three,
    pointerEvents: "box-none",
    width: "100%",
  },
  foot: { gap: Spacing.three, pointerEvents: "box-none" },
  answers: { gap: Spacing.three, pointerEvents: "box-none" },
  caption: {
    color: "#FFFFFF",
    fontSize: 17,
    lineHeight: 24,
    textAlign: "center",
    textShadowColor: "rgba(0,0,0,0.6)",
    textShadowRadius: 8,
  },
});
