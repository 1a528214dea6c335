/*
 * Lets the user tick the people on the close friends list and saves the whole list at once. The
 * screen first loads the ids from the service, and only then mounts the selection, which starts
 * from them. Ticks change nothing but that selection until the save button is pressed. Saving
 * replaces the list at the service first and then updates the device's database, so a refused
 * request leaves the local copy as it was. The rows come from the users this device knows, while
 * the selection holds bare ids and may name others.
 */
import { LegendList } from "@legendapp/list/react-native";
import { useEffect, useState } from "react";
import { StyleSheet, View } from "react-native";
import Animated, { useAnimatedStyle } from "react-native-reanimated";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { useAuthStore } from "../auth/authStore";
import { db } from "../db/connection";
import { keepCloseFriends } from "../db/momentQueries";
import type { User } from "../db/peopleQueries";
import { useUsersById } from "../db/useUsersById";
import { api } from "../foundation/endpoints";
import { errorMessage } from "../foundation/errorMessage";
import { t, tn } from "../foundation/i18n";
import { ourAnswer } from "../foundation/ourAnswer";
import { NobodyFound } from "../people/NobodyFound";
import { isFoundBy } from "../people/names";
import { toggled } from "../people/picked";
import { KEPT_TAPS } from "../platform/keptTaps";
import { ROW_FOCUS, RowKeys, RowsEntry } from "../platform/RowKeys";
import { Avatar } from "../ui/Avatar";
import { Button } from "../ui/Button";
import { EmptyState } from "../ui/EmptyState";
import { Icon } from "../ui/Icon";
import { useKeyboardHeight } from "../ui/keyboard";
import { ROUND_ROW } from "../ui/listRows";
import { NavigationBarScrim } from "../ui/NavigationBarScrim";
import { PressableScale } from "../ui/PressableScale";
import { Spinner } from "../ui/Spinner";
import { ThemedText, ThemedView } from "../ui/Text";
import { TextField } from "../ui/TextField";
import { Spacing, useTheme } from "../ui/theme";
import { toast } from "../ui/toast";
import { useDesktop } from "../ui/useDesktop";
import { useKeptForm } from "../ui/useKeptForm";
import { useLeavePage } from "../ui/useLeavePage";
import { CLOSE_FRIENDS_GREEN } from "./backgrounds";

/** Who sees what is shared with close friends. The list lies with the service. */
export function CloseFriendsScreen() {
  // `userIds` stays null until the list has come. Until then the save button stands there
  // disabled, so a failed load can't be saved as an empty list.
  const { userIds, error, load } = useCloseFriends();
  const isWide = useDesktop();
  return (
    <ThemedView style={styles.fill}>
      <View style={[styles.fill, isWide && styles.wide]}>
        <View style={styles.head}>
          <View style={styles.badge}>
            <Icon name="star" size={20} color="#FFFFFF" />
          </View>
          <ThemedText type="small" secondary style={styles.fill}>
            {t(
              "Share a Moment with just these people. They see a green ring; nobody sees who is on your list.",
            )}
          </ThemedText>
        </View>
        {userIds && <Selection start={userIds} />}
        {!userIds && !error && <Spinner style={styles.waiting} />}
        {!userIds && error && (
          <EmptyState
            icon="cloud-offline-outline"
            title={t("Could not load your list")}
            text={error}
            action={<Button title={t("Try again")} icon="refresh" variant="secondary" onPress={load} />}
          />
        )}
        {!userIds && <SaveButton />}
      </View>
    </ThemedView>
  );
}

/**
 * Asks the service when the screen mounts and once more for each `load`. At first both `userIds`
 * and `error` are null, which the screen shows as waiting.
 */
function useCloseFriends() {
  /** With the people whom this device doesn't know: they stay on the list. */
  const [userIds, setUserIds] = useState<readonly string[] | null>(null);
  const [error, setError] = useState<string | null>(null);
  // Its value is shown nowhere; a change of it runs the effect again.
  const [tries, setTries] = useState(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each try asks anew
  useEffect(() => {
    // Belongs to one run of the effect. The cleanup turns it off, so an answer that comes after
    // the screen has closed, or after a newer try began, sets no state.
    let isShown = true;
    api.moments
      .closeFriends()
      .then((answer) => {
        const { userIds: listed } = ourAnswer(answer, "userIds");
        // Sorted, so the same people give the same start in whatever order the service lists them.
        // The spread keeps the answer's own array from being reordered.
        if (isShown) setUserIds([...listed].sort());
      })
      .catch((failure) => {
        // Also reached when the answer arrives but `ourAnswer` throws on it.
        if (isShown) setError(errorMessage(failure));
      });
    return () => {
      isShown = false;
    };
  }, [tries]);

  return {
    ...{ userIds, error },
    load: () => {
      // Clearing the error brings the spinner back; otherwise the old failure would stay on screen
      // during the new try.
      setError(null);
      setTries(tries + 1);
    },
  };
}

/**
 * Owns the ticks and the saving. The button counts the selection, not the rows: with five ids of
 * which one is a blocked user, four rows are ticked and the button says 5.
 */
function Selection({ start }: { start: readonly string[] }) {
  const leave = useLeavePage();
  const [selection, setSelection, forgetSelection] = useKeptForm("close friends", "", start, {
    corrects: true,
  });
  const [isSaving, setSaving] = useState(false);
  const save = async () => {
    // Stays on after a success, since the page is left then. Only a failure turns it off, with the
    // selection still there for another try.
    setSaving(true);
    try {
      const answer = await api.moments.setCloseFriends([...selection]);
      // The toast counts what the service answered, and 0 reads as a cleared list. If `ourAnswer`
      // throws here, the local copy and the kept form are not touched.
      const count = ourAnswer(answer, "userIds").userIds.length;
      keepCloseFriends(db, [...selection]);
      forgetSelection();
      toast(count > 0 ? tn(count, "1 close friend", "{count} close friends") : t("List cleared"), "success");
      leave();
    } catch (failure) {
      toast(errorMessage(failure), "error");
      setSaving(false);
    }
  };
  return (
    <>
      <People
        selection={new Set(selection)}
        onToggle={(userId) => {
          if (!isSaving) setSelection(toggled(selection, userId)); // it would show, and not be saved
        }}
      />
      <NavigationBarScrim />
      <SaveButton count={selection.length} isSaving={isSaving} onPress={save} />
    </>
  );
}

interface PeopleProps {
  selection: ReadonlySet<string>;
  onToggle: (userId: string) => void;
}

/**
 * Narrows the known users in two steps, first to those who may be picked and then to those the
 * search finds, and puts the ticked ones on top.
 */
function People({ selection, onToggle }: PeopleProps) {
  const meId = useAuthStore(({ me }) => me?.id ?? "");
  const usersById = useUsersById();
  const [search, setSearch] = useState("");
  const { bottom } = useSafeAreaInsets();
  // Kept apart from the search result so that the empty list can tell having nobody to pick from
  // finding nobody. Deleted and blocked users get no row, but this takes no id out of the
  // selection.
  const friends = [...usersById.values()].filter(
    ({ id, deleted, blocked }) => id !== meId && !deleted && !blocked,
  );
  // A ticked `a` against an unticked `b` gives 0 - 1 = -1, so `a` goes first. The sort is stable:
  // Ann, Bea, Cid and Dan with Bea and Dan ticked become Bea, Dan, Ann, Cid. As it runs on each
  // render, a row moves when it is ticked.
  const people = friends
    .filter((user) => isFoundBy(search, user))
    .sort((a, b) => Number(selection.has(b.id)) - Number(selection.has(a.id))); // they come by name
  return (
    <>
      <View style={styles.search}>
        <TextField
          icon="search"
          accessibilityLabel={t("Search")}
          placeholder={t("Search")}
          autoCapitalize="none"
          autoCorrect={false}
          value={search}
          onChangeText={setSearch}
        />
      </View>
      <RowKeys style={styles.fill}>
        <LegendList
          data={people}
          keyExtractor={(user: User) => user.id}
          renderItem={({ item }: { item: User }) => (
            <PersonRow user={item} isTicked={selection.has(item.id)} onPress={() => onToggle(item.id)} />
          )}
          extraData={selection}
          estimatedItemSize={64}
          recycleItems
          {...KEPT_TAPS}
          style={styles.fill}
          contentContainerStyle={{ paddingBottom: 104 + bottom }}
          ListHeaderComponent={people.length > 0 ? <RowsEntry /> : null}
          ListEmptyComponent={<NobodyFound isWithoutFriends={friends.length === 0} />}
        />
      </RowKeys>
    </>
  );
}

interface PersonRowProps {
  user: User;
  isTicked: boolean;
  onPress: () => void;
}

/**
 * Keeps no state of its own: the list recycles rows, and a tick held here could turn up on the
 * next person shown in the same row.
 */
function PersonRow({ user: { id, displayName, username, avatarBlobId }, isTicked, onPress }: PersonRowProps) {
  const theme = useTheme();
  return (
    <PressableScale
      accessibilityRole="checkbox"
      accessibilityState={{ checked: isTicked }}
      aria-checked={isTicked}
      {...ROW_FOCUS}
      haptic="selection"
      onPress={onPress}
      scaleTo={0.985}
      style={styles.row}
    >
      <Avatar id={id} name={displayName} size={44} avatarBlobId={avatarBlobId} />
      <View style={styles.names}>
        <ThemedText type="bodyStrong" numberOfLines={1}>
          {displayName}
        </ThemedText>
        <ThemedText type="small" secondary numberOfLines={1}>
          @{username}
        </ThemedText>
      </View>
      <Icon
        name={isTicked ? "checkmark-circle" : "ellipse-outline"}
        size={24}
        color={isTicked ? CLOSE_FRIENDS_GREEN : theme.textTertiary}
      />
    </PressableScale>
  );
}

/**
 * A `count` of 0 is not the same as none: the button then says just "Save" but can be pressed,
 * which is how the list is emptied. Only undefined disables it.
 */
interface SaveButtonProps {
  /** Absent until the list has come. */
  count?: number;
  isSaving?: boolean;
  onPress?: () => void;
}

/** Floats above the list, and above the keyboard. */
function SaveButton({ count, isSaving, onPress }: SaveButtonProps) {
  const { bottom } = useSafeAreaInsets();
  const keyboardHeight = useKeyboardHeight(true);
  // The keyboard height is read inside the animated style, so the button follows the keyboard
  // without a render. With an inset of 34 and a height of 300 it stands 334 plus `Spacing.three`
  // above the bottom.
  const place = useAnimatedStyle(() => ({ bottom: bottom + keyboardHeight.value + Spacing.three }));
  return (
    <Animated.View style={[styles.save, place]}>
      <Button
        size="lg"
        icon="checkmark"
        title={count ? t("Save · {size}", { size: count }) : t("Save")}
        loading={isSaving}
        disabled={count === undefined}
        onPress={onPress}
      />
    </Animated.View>
  );
}

/**
 * `save` is absolute and takes no room in the layout, so the list pads its end by 104 plus the
 * inset to let the last row scroll clear of the button. `minWidth: 0` lets long names shrink
 * instead of pushing the tick out.
 */
const styles = StyleSheet.create({
  fill: { flex: 1 },
  wide: { alignSelf: "center", maxWidth: 640, width: "100%" },
  head: { alignItems: "center", flexDirection: "row", gap: 12, padding: Spacing.three },
  badge: {
    alignItems: "center",
    backgroundColor: CLOSE_FRIENDS_GREEN,
    borderRadius: 20,
    height: 40,
    justifyContent: "center",
    width: 40,
  },
  waiting: { marginTop: Spacing.six },
  search: { paddingBottom: Spacing.two, paddingHorizontal: Spacing.three },
  row: { ...ROUND_ROW, paddingVertical: 9 },
  names: { flex: 1, minWidth: 0 },
  save: { left: Spacing.three, position: "absolute", right: Spacing.three },
});
