import { useLocalSearchParams } from "expo-router";
import { useEffect, useState } from "react";
import { StyleSheet, View } from "react-native";
import { db } from "../db/connection";
import type { AppDatabase } from "../db/handle";
import { BehindChatLock } from "../locks/LockedGate";
import { LightSystemBars } from "../ui/systemBars";
import { useBack } from "../ui/useBack";
import { useLeavePage } from "../ui/useLeavePage";
import { Story } from "./Story";
import { wrappedData } from "./wrappedData";
import { type WrappedStats, wrappedOf } from "./wrappedOf";

export function WrappedScreen() {
  const { id } = useLocalSearchParams<{ id: string }>();
  return (
    <BehindChatLock conversationId={id}>
      <Wrapped key={id} id={id} />
    </BehindChatLock>
  );
}

function Wrapped({ id }: { id: string }) {
  const leave = useLeavePage();
  useBack(leave);
  // Counted once: the numbers stand still while somebody looks at them. And after the first drawing, since React may
  // begin that one anew, and a busy chat takes a while.
  const [counted, setCounted] = useState<{ year: number; stats: WrappedStats } | null>(null);
  useEffect(() => setCounted(countYear(db, id)), [id]);
  return (
    <View style={styles.page}>
      <LightSystemBars />
      {counted && <Story {...counted} conversationId={id} onLeave={leave} />}
    </View>
  );
}

/** The current one, from its first midnight on. */
function countYear(db: AppDatabase, conversationId: string) {
  const year = new Date().getFullYear();
  const { messages, reactions } = wrappedData(db, conversationId, new Date(year, 0, 1).getTime());
  return { year, stats: wrappedOf(messages, reactions) };
}

const styles = StyleSheet.create({ page: { backgroundColor: "#1B1464", flex: 1 } });
