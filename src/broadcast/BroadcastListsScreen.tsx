import { router } from "expo-router";
import { StyleSheet } from "react-native";
import { t, tn } from "../foundation/i18n";
import { Button } from "../ui/Button";
import { Row } from "../ui/controls/Row";
import { RowCard } from "../ui/controls/Section";
import { EmptyState } from "../ui/EmptyState";
import { Screen } from "../ui/Screen";
import { ThemedText } from "../ui/Text";
import { type BroadcastList, useBroadcastStore } from "./broadcastStore";
import { useListPeople } from "./listPeople";

export function BroadcastListsScreen() {
  const lists = useBroadcastStore((store) => store.lists);
  const isEmpty = lists.length === 0;
  return (
    <Screen scroll header>
      <ThemedText secondary style={styles.hint}>
        {t(
          "One message to many people at once. Each gets it in your own chat with them, and their replies come back there. Lists are kept on this phone.",
        )}
      </ThemedText>
      {isEmpty ? (
        <EmptyState
          icon="megaphone-outline"
          title={t("No broadcast lists yet")}
          text={t("Make one for the people you often tell the same news.")}
        />
      ) : (
        <RowCard>
          {lists.map((list) => (
            <ListRow key={list.id} list={list} />
          ))}
        </RowCard>
      )}
      <Button
        icon="add"
        variant={isEmpty ? "primary" : "ghost"}
        title={t("New broadcast list")}
        onPress={() => router.navigate("/broadcast/edit")}
      />
    </Screen>
  );
}

function ListRow({ list }: { list: BroadcastList }) {
  const { id, name, userIds } = list;
  const people = useListPeople(list);
  return (
    <Row
      icon="megaphone"
      tint="#5B4BFF"
      label={name}
      description={`${tn(userIds.length, "1 person", "{count} people")} · ${people}`}
      descriptionLines={1}
      spoken={name}
      onPress={() => router.navigate({ pathname: "/broadcast/[id]", params: { id } })}
    />
  );
}

const styles = StyleSheet.create({ hint: { textAlign: "center" } });
