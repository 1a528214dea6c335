import { LegendList } from "@legendapp/list/react-native";
import { router, Stack, useLocalSearchParams } from "expo-router";
import { useRef, useState } from "react";
import { StyleSheet, View } from "react-native";
import { useAuthStore } from "../auth/authStore";
import type { User } from "../db/peopleQueries";
import { useUsersById } from "../db/useUsersById";
import { t } from "../foundation/i18n";
import { LIMITS } from "../model/limits";
import { FriendSearch } from "../people/FriendSearch";
import { NobodyFound } from "../people/NobodyFound";
import { isFoundBy } from "../people/names";
import { PersonRow } from "../people/PersonRow";
import { pickedFirst, toggled } from "../people/picked";
import { KEPT_TAPS } from "../platform/keptTaps";
import { RowKeys, RowsEntry } from "../platform/RowKeys";
import { confirm, tell } from "../ui/ask";
import { Button } from "../ui/Button";
import { triggerHaptic } from "../ui/haptics";
import { Screen } from "../ui/Screen";
import { TextField } from "../ui/TextField";
import { Spacing } from "../ui/theme";
import { useKeptForm } from "../ui/useKeptForm";
import { MAX_BROADCAST_PEOPLE, useBroadcastStore } from "./broadcastStore";

/** Makes a list, or changes the one with the given id. */
export function EditBroadcastScreen() {
  const { id } = useLocalSearchParams<{ id?: string }>();
  const list = useBroadcastStore(({ lists }) => lists.find((one) => one.id === id));
  const meId = useAuthStore(({ me }) => me?.id ?? "");
  const [form, setForm, forgetForm] = useKeptForm(
    "broadcast",
    id ?? "",
    { name: list?.name ?? "", userIds: [...(list?.userIds ?? [])].sort() },
    { corrects: id !== undefined },
  );
  const { name, userIds } = form;
  const [pickedBefore] = useState(userIds);
  const [search, setSearch] = useState("");
  const usersById = useUsersById();
  const found = [...usersById.values()].filter(
    (user) => user.id !== meId && !user.deleted && isFoundBy(search, user),
  );
  const people = pickedFirst(found, pickedBefore);

  // The page takes a moment to close, and takes taps meanwhile.
  const isDone = useRef(false);

  const toggle = (userId: string) => {
    triggerHaptic("selection");
    // Rows are drawn again only when somebody is picked: what they know of the name may be old.
    setForm((before) => {
      const next = toggled(before.userIds, userId);
      return next.length <= MAX_BROADCAST_PEOPLE ? { ...before, userIds: next } : before;
    });
  };
  const save = () => {
    if (!name.trim()) return void tell(t("Give the list a name"));
    if (userIds.length === 0) return void tell(t("Pick at least one friend"));
    if (isDone.current) return;
    isDone.current = true;
    const savedId = useBroadcastStore.getState().save({ id, name: name.trim(), userIds });
    forgetForm();
    const page = { pathname: "/broadcast/[id]", params: { id: savedId } } as const;
    if (list) router.dismissTo(page);
    else router.replace(page);
  };
  const remove = async (listId: string) => {
    const isSure = await confirm({
      title: t("Delete this list?"),
      message: t("What was sent stays in each chat."),
      action: t("Delete"),
      destructive: true,
    });
    if (!isSure || isDone.current) return;
    isDone.current = true;
    forgetForm();
    // First, or the screen of the list would be seen to say that it is gone.
    router.dismissTo("/broadcast");
    useBroadcastStore.getState().remove(listId);
  };
  return (
    <Screen header padded={false}>
      <Stack.Screen options={{ title: list ? t("Edit list") : t("New broadcast list") }} />
      <View style={styles.fields}>
        <TextField
          icon="megaphone-outline"
          accessibilityLabel={t("List name")}
          placeholder={t("List name")}
          maxLength={LIMITS.MAX_GROUP_NAME_CHARS}
          value={name}
          onChangeText={(typed) => setForm({ name: typed, userIds })}
        />
        <FriendSearch value={search} onChangeText={setSearch} />
      </View>
      <RowKeys style={styles.list}>
        <LegendList
          data={people}
          keyExtractor={(user: User) => user.id}
          renderItem={({ item }: { item: User }) => (
            <PersonRow
              user={item}
              detail={`@${item.username}`}
              isPicked={userIds.includes(item.id)}
              isAwaited={false}
              disabled={false}
              onPress={() => toggle(item.id)}
            />
          )}
          extraData={userIds}
          estimatedItemSize={64}
          recycleItems
          {...KEPT_TAPS}
          style={styles.list}
          ListHeaderComponent={people.length > 0 ? <RowsEntry /> : null}
          ListEmptyComponent={<NobodyFound isWithoutFriends={usersById.size <= 1} />}
        />
      </RowKeys>
      <View style={styles.footer}>
        <Button
          size="lg"
          icon="checkmark"
          title={
            list
              ? t("Save list")
              : t("Create list{value}", { value: userIds.length > 0 ? ` (${userIds.length})` : "" })
          }
          onPress={save}
        />
        {list && (
          <Button
            variant="danger"
            icon="trash-outline"
            title={t("Delete list")}
            onPress={() => void remove(list.id)}
          />
        )}
      </View>
    </Screen>
  );
}

const styles = StyleSheet.create({
  fields: {
    gap: Spacing.two,
    paddingBottom: Spacing.two,
    paddingHorizontal: Spacing.three,
    paddingTop: Spacing.one,
  },
  list: { flex: 1 },
  footer: { gap: Spacing.two, padding: Spacing.three },
});
