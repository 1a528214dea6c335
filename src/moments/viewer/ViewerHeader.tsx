/*
 * Draws the top of the viewer: the progress bars, and below them the person, the age of the moment
 * and the buttons. It holds no state; the moment and its user come in as props, and presses go out
 * through onDelete and onClose. Deleting is offered for one's own moment alone. The header lies
 * over the picture, so its empty parts and its words let touches through to what is beneath.
 */
import { StyleSheet, View } from "react-native";
import type { SharedValue } from "react-native-reanimated";
import type { User } from "../../db/peopleQueries";
import { t } from "../../foundation/i18n";
import { Avatar } from "../../ui/Avatar";
import { timeAgo } from "../../ui/dates";
import { Icon } from "../../ui/Icon";
import { IconButton } from "../../ui/IconButton";
import { ProgressBars } from "../../ui/ProgressBars";
import { ThemedText } from "../../ui/Text";
import { Fonts, Radius, Spacing } from "../../ui/theme";
import { CLOSE_FRIENDS_GREEN } from "../backgrounds";
import type { ShownMoment } from "../shownMoments";

interface ViewerHeaderProps {
  moment: ShownMoment;
  /**
   * Undefined if the person isn't known here; the header still has to be drawn then.
   */
  user: User | undefined;
  isOwn: boolean;
  index: number;
  count: number;
  /**
   * A shared value, so the bars can move without this header being rendered for each step.
   */
  position: SharedValue<number>;
  onDelete: () => void;
  onClose: () => void;
}

/**
 * What isn't named here, which is index, count and position, goes to ProgressBars as it is. A new
 * prop has to be named too, or it ends up there.
 */
export function ViewerHeader({ moment, user, isOwn, onDelete, onClose, ...bars }: ViewerHeaderProps) {
  // One's own moment has a title instead of a name. The avatar below is given the real name even
  // then, or "?" if there is none.
  const name = isOwn ? t("Your Moment") : (user?.displayName ?? t("Someone"));
  return (
    <View style={styles.header}>
      <ProgressBars {...bars} />
      <View style={styles.row}>
        <Avatar
          id={moment.userId}
          name={user?.displayName ?? "?"}
          size={36}
          avatarBlobId={user?.avatarBlobId}
        />
        <View style={styles.words}>
          <ThemedText numberOfLines={1} accessibilityRole="header" style={styles.name}>
            {name}
          </ThemedText>
          <View style={styles.facts}>
            <ThemedText type="small" style={styles.age}>
              {timeAgo(moment.createdAt)}
            </ThemedText>
            {moment.audience === "close" && (
              <View style={styles.close}>
                <Icon name="star" size={10} color={WHITE} />
                <ThemedText style={styles.closeLabel}>{t("Close friends")}</ThemedText>
              </View>
            )}
          </View>
        </View>
        {isOwn && (
          <IconButton
            icon="trash-outline"
            variant="plain"
            color={WHITE}
            accessibilityLabel={t("Delete Moment")}
            onPress={onDelete}
          />
        )}
        <IconButton
          icon="close"
          variant="plain"
          iconSize={26}
          color={WHITE}
          accessibilityLabel={t("Close")}
          onPress={onClose}
        />
      </View>
    </View>
  );
}

/**
 * The component reads this when it renders, but the styles below read it while the module loads,
 * so it must stay above them. The same goes for SHADOW.
 */
const WHITE = "#FFFFFF";
/**
 * Keeps white letters readable on a bright picture.
 */
const SHADOW = { textShadowColor: "rgba(0,0,0,0.35)", textShadowRadius: 6 };

const styles = StyleSheet.create({
  header: { gap: Spacing.two, pointerEvents: "box-none" },
  row: { alignItems: "center", flexDirection: "row", gap: 10, pointerEvents: "box-none" },
  words: { flex: 1, minWidth: 0, pointerEvents: "none" },
  name: { color: WHITE, fontFamily: Fonts.semibold, fontSize: 15, lineHeight: 20, ...SHADOW },
  facts: { alignItems: "center", flexDirection: "row", flexWrap: "wrap", gap: Spacing.two },
  age: { color: "rgba(255,255,255,0.85)", ...SHADOW },
  close: {
    alignItems: "center",
    backgroundColor: CLOSE_FRIENDS_GREEN,
    borderRadius: Radius.pill,
    flexDirection: "row",
    gap: Spacing.one,
    paddingHorizontal: Spacing.two,
  },
  closeLabel: { color: WHITE, fontFamily: Fonts.semibold, fontSize: 11, lineHeight: 17 },
});
