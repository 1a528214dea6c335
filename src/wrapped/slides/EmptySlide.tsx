/*
 * Stands in for the whole story when `slideKeys` finds too few messages; the text names the same
 * `MIN_MESSAGES` that is compared there, so 9 messages lead here and 10 do not.
 */
import { t } from "../../foundation/i18n";
import { ILLUSTRATIONS } from "../../ui/art";
import { FloatingIllustration } from "../../ui/EmptyState";
import { MIN_MESSAGES } from "../slideKeys";
import { Body, Kicker, Title } from "../words";
import { useWrappedYear } from "../wrappedYear";

export function EmptySlide() {
  const { year } = useWrappedYear();
  return (
    <>
      <FloatingIllustration source={ILLUSTRATIONS.wrapped} size={170} />
      <Kicker>{t("{year} Wrapped", { year })}</Kicker>
      <Title>{t("Not enough to wrap yet")}</Title>
      <Body>
        {t("Keep chatting: Wrapped needs at least {MIN_MESSAGES} messages this year.", { MIN_MESSAGES })}
      </Body>
    </>
  );
}
