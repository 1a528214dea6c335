/*
 * Gathers the app's built images into tables, one for each use, that map an id to what `require`
 * answers for its file. The paths are written out in full because the bundler reads them while it
 * builds: a path put together from an id at run time wouldn't be found, and a missing file stops
 * the build. Each table goes through `pictures`, which takes the ids from the keys, so a misspelt
 * id is a type error. A new picture needs its file and an entry here.
 */
import type { ImageRequireSource } from "react-native";

/** For an image view. */
export type Picture = ImageRequireSource;

// `scripts/art.mjs` makes the files from the drawings in assets/art.

export const stickers = pictures({
  hi: require("../../assets/art-built/stickers/hi.webp"),
  lol: require("../../assets/art-built/stickers/lol.webp"),
  love: require("../../assets/art-built/stickers/love.webp"),
  "thumbs-up": require("../../assets/art-built/stickers/thumbs-up.webp"),
  clap: require("../../assets/art-built/stickers/clap.webp"),
  party: require("../../assets/art-built/stickers/party.webp"),
  "on-my-way": require("../../assets/art-built/stickers/on-my-way.webp"),
  cool: require("../../assets/art-built/stickers/cool.webp"),
  kiss: require("../../assets/art-built/stickers/kiss.webp"),
  coffee: require("../../assets/art-built/stickers/coffee.webp"),
  thinking: require("../../assets/art-built/stickers/thinking.webp"),
  shocked: require("../../assets/art-built/stickers/shocked.webp"),
  sad: require("../../assets/art-built/stickers/sad.webp"),
  grumpy: require("../../assets/art-built/stickers/grumpy.webp"),
  sleepy: require("../../assets/art-built/stickers/sleepy.webp"),
  peek: require("../../assets/art-built/stickers/peek.webp"),
});

/**
 * An id is unique only within its table: `city` is here and among the covers, with a different
 * file. Whoever stores an id must also know which table it belongs to. Ids with a hyphen are read
 * with brackets, as in `wallpapers["doodles-night"]`.
 */
export const wallpapers = pictures({
  "doodles-night": require("../../assets/art-built/wallpapers/doodles-night.webp"),
  "doodles-day": require("../../assets/art-built/wallpapers/doodles-day.webp"),
  aurora: require("../../assets/art-built/wallpapers/aurora.webp"),
  nebula: require("../../assets/art-built/wallpapers/nebula.webp"),
  orbits: require("../../assets/art-built/wallpapers/orbits.webp"),
  city: require("../../assets/art-built/wallpapers/city.webp"),
  haze: require("../../assets/art-built/wallpapers/haze.webp"),
  paper: require("../../assets/art-built/wallpapers/paper.webp"),
});

/**
 * `illustrations.private` works, but the word is reserved in modules, so taking it out by
 * destructuring needs another name. The `stickers` entry is a single drawing, not the table of
 * that name above.
 */
export const illustrations = pictures({
  chats: require("../../assets/art-built/illustrations/chats.webp"),
  map: require("../../assets/art-built/illustrations/map.webp"),
  calls: require("../../assets/art-built/illustrations/calls.webp"),
  private: require("../../assets/art-built/illustrations/private.webp"),
  disappearing: require("../../assets/art-built/illustrations/disappearing.webp"),
  moments: require("../../assets/art-built/illustrations/moments.webp"),
  meetups: require("../../assets/art-built/illustrations/meetups.webp"),
  polls: require("../../assets/art-built/illustrations/polls.webp"),
  invites: require("../../assets/art-built/illustrations/invites.webp"),
  stickers: require("../../assets/art-built/illustrations/stickers.webp"),
  plans: require("../../assets/art-built/illustrations/plans.webp"),
  expenses: require("../../assets/art-built/illustrations/expenses.webp"),
  checklist: require("../../assets/art-built/illustrations/checklist.webp"),
  files: require("../../assets/art-built/illustrations/files.webp"),
  birthday: require("../../assets/art-built/illustrations/birthday.webp"),
  reminders: require("../../assets/art-built/illustrations/reminders.webp"),
  wrapped: require("../../assets/art-built/illustrations/wrapped.webp"),
  scheduled: require("../../assets/art-built/illustrations/scheduled.webp"),
  archive: require("../../assets/art-built/illustrations/archive.webp"),
  profile: require("../../assets/art-built/illustrations/profile.webp"),
});

/**
 * `party` is also a sticker and `city` also a wallpaper, so the tables can't be merged into one by
 * spreading: the later entry would replace the earlier.
 */
export const covers = pictures({
  beach: require("../../assets/art-built/covers/beach.webp"),
  city: require("../../assets/art-built/covers/city.webp"),
  mountains: require("../../assets/art-built/covers/mountains.webp"),
  roadtrip: require("../../assets/art-built/covers/roadtrip.webp"),
  camping: require("../../assets/art-built/covers/camping.webp"),
  party: require("../../assets/art-built/covers/party.webp"),
  ski: require("../../assets/art-built/covers/ski.webp"),
  dinner: require("../../assets/art-built/covers/dinner.webp"),
});

/**
 * The type allows exactly the ids `planet` and `glow`; renaming a key shows up as a type error
 * wherever the old one is used.
 */
export const welcome = pictures({
  planet: require("../../assets/art-built/welcome/planet.webp"),
  glow: require("../../assets/art-built/welcome/glow.webp"),
});

/** What the settings show of the icons that the phone can wear. */
export const appIcons = pictures({
  classic: require("../../assets/art-built/icons/classic.webp"),
  ocean: require("../../assets/art-built/icons/ocean.webp"),
  sunset: require("../../assets/art-built/icons/sunset.webp"),
  forest: require("../../assets/art-built/icons/forest.webp"),
  daylight: require("../../assets/art-built/icons/daylight.webp"),
});

/** Gives what `require` answers its type. */
function pictures<Id extends string>(files: Record<Id, Picture>): Readonly<Record<Id, Picture>> {
  // The same object, not a copy, and read-only for the type checker alone. As a function
  // declaration, `pictures` is hoisted, which the tables above rely on: they call it while the
  // module loads.
  return files;
}
