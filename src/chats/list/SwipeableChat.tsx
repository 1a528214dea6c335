import { type ReactNode, useLayoutEffect } from "react";
import { Pressable, StyleSheet } from "react-native";
import Animated from "react-native-reanimated";
import type { ConversationSummary } from "../../db/conversationQueries";
import { t } from "../../foundation/i18n";
import { ContextMenuArea } from "../../platform/ContextMenuArea";
import { SwipeArea } from "../../platform/SwipeArea";
import { useTheme } from "../../ui/theme";
import { type RowAction, rowActions } from "./rowActions";
import { SwipeActions } from "./SwipeActions";
import type { RowHandle } from "./useOneOpenRow";
import { useSwipe } from "./useSwipe";

interface SwipeableChatProps {
  item: ConversationSummary;
  onAction: (action: RowAction["name"]) => void;
  onOpen: (row: RowHandle) => void;
  children: ReactNode;
}

/**
 * Moves aside for its actions, or offers them all to the right mouse button. They are drawn only while it has moved:
 * keys and screen readers have other ways.
 */
export function SwipeableChat({ item, onAction, onOpen, children }: SwipeableChatProps) {
  const theme = useTheme();
  const { swipe, offset, moving, state, row } = useSwipe(onOpen);

  // The list uses its rows again for other chats.
  const { id } = item.conversation;
  // biome-ignore lint/correctness/useExhaustiveDependencies: another chat is the reason
  useLayoutEffect(() => row.reset(), [row, id]);

  const run = (action: RowAction["name"]) => {
    row.close();
    onAction(action);
  };
  return (
    <SwipeArea swipe={swipe}>
      <ContextMenuArea onOpen={() => onAction("more")}>
        {state !== "closed" && <SwipeActions actions={rowActions(item)} offset={offset} onPress={run} />}
        <Animated.View style={[{ backgroundColor: theme.background }, moving]}>
          {children}
          {state === "open" && (
            <Pressable
              accessibilityRole="button"
              accessibilityLabel={t("Close")}
              onPress={row.close}
              style={StyleSheet.absoluteFill}
            />
          )}
        </Animated.View>
      </ContextMenuArea>
    </SwipeArea>
  );
}
