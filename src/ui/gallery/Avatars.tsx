/*
 * Lays out avatars in two rows: several people at one size, then one person at several sizes,
 * followed by the special cases and groups of one to five.
 */
import { Avatar, GroupAvatar, NoteAvatar } from "../Avatar";
import { illustrations } from "../pictures";
import { Row } from "./Row";

/**
 * Names of one word and of several, with accents, a digit, or nothing but an emoji.
 */
const people = ["Ana Ruiz", "Ben", "Carla de la Torre", "Dai Morgan", "Eli", "Fátima Núñez", "🎉", "Hugo 7"];
/**
 * Same order as `people`, because names and ids are paired by index.
 */
const ids = people.map((name) => `user-${name}`);

export function Avatars() {
  return (
    <>
      <Row>
        {people.map((name, index) => (
          <Avatar key={name} id={ids[index]} name={name} size={56} />
        ))}
      </Row>
      <Row>
        {[22, 32, 44, 64, 96].map((size) => (
          <Avatar key={size} id={ids[4]} name={people[4]} size={size} presence="online" ring={size > 40} />
        ))}
        <Avatar id={ids[1]} name={people[1]} presence="typing" />
        <Avatar id={ids[1]} name={people[1]} localUri={String(illustrations.profile)} />
        <Avatar id={ids[2]} name={people[2]} avatarBlobId="a-picture-that-is-gone" />
        <NoteAvatar />
        {[1, 2, 3, 5].map((count) => (
          <GroupAvatar key={count} ids={ids.slice(0, count)} names={people} size={56} />
        ))}
      </Row>
    </>
  );
}
