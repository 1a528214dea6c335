import Animated, { FadeInDown } from "react-native-reanimated";
import { birthdayLabel, birthdayWhen } from "../chats/birthdays";
import type { User } from "../db/peopleQueries";
import { openUrl } from "../links/openUrl";
import { RowCard } from "../ui/controls/Section";
import { useToday } from "../ui/useToday";
import { ProfileRow } from "./ProfileRow";
import { linkLabel, webLinkFrom } from "./webLink";

/** What somebody tells about themselves. */
export function ProfileDetails({ person, isMe }: { person: User; isMe: boolean }) {
  const { city, birthday, links } = person;
  const today = useToday();
  if (!city && !birthday && links.length === 0) return null;
  return (
    <Animated.View entering={FadeInDown.duration(240)}>
      <RowCard>
        {city && <ProfileRow icon="location-outline" title={city} />}
        {birthday && (
          <ProfileRow
            icon="gift-outline"
            title={birthdayLabel(birthday)}
            detail={isMe ? undefined : untilBirthday(birthday, today)}
          />
        )}
        {links.map((link) => (
          <ProfileRow
            key={link}
            isLink
            icon="link"
            title={linkLabel(link)}
            // The service holds whatever an app once sent.
            onPress={() => webLinkFrom(link) && openUrl(link)}
          />
        ))}
      </RowCard>
    </Animated.View>
  );
}

function untilBirthday(birthday: string, today: string): string | undefined {
  const when = birthdayWhen(birthday, today);
  return when === birthdayLabel(birthday) ? undefined : when;
}
