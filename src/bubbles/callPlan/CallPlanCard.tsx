/*
 * Draws a planned call as a card with its title, time, status and a Join button. The content is
 * parsed first, and whatever does not fit the schema is shown as plain words. The current time
 * from useNow goes through callPlanTiming, which yields the phase and the status line. The phase
 * affects colours alone, so joining works before, during and after the planned time.
 */
import { useMemo } from "react";
import { StyleSheet, Text, View } from "react-native";
import { joinLinkCall } from "../../calls/linkCalls";
import { t } from "../../foundation/i18n";
import { callLinkSecretOf } from "../../links/callLink";
import { CallPlanContent } from "../../model/content";
import { ROW_FOCUS } from "../../platform/RowKeys";
import { inkOn } from "../../ui/contrast";
import { Icon } from "../../ui/Icon";
import { PressableScale } from "../../ui/PressableScale";
import { Fonts } from "../../ui/theme";
import { toast } from "../../ui/toast";
import { useNow } from "../../ui/useNow";
import { CardHead } from "../CardHead";
import type { MessageBodyProps } from "../messageProps";
import { LONG_PRESS_MS } from "../rowRules";
import { useCardWidth } from "../useCardWidth";
import { WordsBody } from "../WordsBody";
import { whenText } from "../whenText";
import { callPlanPhase, callPlanStatus } from "./callPlanTiming";

const LIVE_GREEN = "#22C55E";

/** A call that the chat has planned. One can join at any time: the link in it goes on working. */
export function CallPlanCard(props: MessageBodyProps) {
  const { look, message } = props;
  const { row, onLongPress } = message;
  const { content } = row.message;
  // safeParse leaves data undefined on a mismatch instead of throwing. The memo saves parsing
  // again when just the clock has moved on.
  const plan = useMemo(() => CallPlanContent.safeParse(content).data, [content]);
  const minWidth = useCardWidth();
  const now = useNow();
  // Stands after the hooks, which must run on each render even when the plan cannot be read.
  if (!plan) return <WordsBody {...props} />;
  // An unreadable date gives NaN. Comparisons with NaN are false, so the phase comes out as
  // "over", the button keeps its quiet colours and the status is empty.
  const at = Date.parse(plan.at);
  // With the limits in callPlanTiming, a call planned for 12:00 is near from 11:45 until just
  // before 16:00.
  const isNear = ["soon", "now"].includes(callPlanPhase(at, now));
  const icon = plan.kind === "video" ? "videocam" : "call";
  // Has to change together with the button's background below, since the green is fixed and the
  // look's text colour was not chosen for it.
  const ink = isNear ? inkOn(LIVE_GREEN) : look.text;
  // The secret is taken from the link at the press. If there is none, no call is attempted and a
  // toast says so.
  const join = () => {
    const secret = callLinkSecretOf(plan.link);
    if (secret) void joinLinkCall(secret, plan.kind, plan.title);
    else toast(t("This call’s link does not work"), "error");
  };
  return (
    <View style={[styles.card, { minWidth }]}>
      <CardHead
        picture={
          <View style={[styles.tile, { backgroundColor: look.card }]}>
            <Icon name={icon} size={22} color={look.text} />
          </View>
        }
        title={plan.title}
        detail={whenText(at)}
        look={look}
      />
      <Text style={[styles.status, { color: isNear ? look.text : look.meta }]}>
        {callPlanStatus(at, now)}
      </Text>
      <PressableScale
        {...ROW_FOCUS}
        accessibilityRole="button"
        accessibilityLabel={t("Join {title}", { title: plan.title })}
        delayLongPress={LONG_PRESS_MS}
        onLongPress={() => onLongPress(row)}
        onPress={join}
        style={[styles.join, { backgroundColor: isNear ? LIVE_GREEN : look.card }]}
      >
        <Icon name={icon} size={16} color={ink} />
        <Text style={[styles.joinLabel, { color: ink }]}>{t("Join")}</Text>
      </PressableScale>
    </View>
  );
}

/**
 * The tile's radius of 21 is half of its 42, which makes it a circle.
 */
const styles = StyleSheet.create({
  card: { gap: 10, paddingTop: 2 },
  tile: { alignItems: "center", borderRadius: 21, height: 42, justifyContent: "center", width: 42 },
  status: { fontFamily: Fonts.medium, fontSize: 13, lineHeight: 18 },
  join: {
    alignItems: "center",
    borderRadius: 14,
    flexDirection: "row",
    gap: 6,
    justifyContent: "center",
    minHeight: 40,
  },
  joinLabel: { fontFamily: Fonts.semibold, fontSize: 15 },
});
