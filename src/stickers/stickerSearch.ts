/** What somebody looks for. */
interface StickerQuery {
  /** Without accents, in small letters; may be empty. */
  words: string;
  /** Typed, or of a topic that the words belong to. Of joined ones each part by itself. */
  emoji: ReadonlySet<string>;
}

interface SearchableSticker {
  emoji?: readonly string[];
  names?: readonly string[];
}

/** Without accents, in English and Spanish. */
const STICKER_TOPICS = [
  topic("love heart amor corazon quiero enamorado", "❤ 😍 🥰 😘 💕 💖"),
  topic("lol laugh haha funny jaja jeje risa gracioso", "😂 🤣 😆 😹"),
  topic("sad cry sorry triste llorar pena perdon", "😢 😭 🥺 😞 😔"),
  topic("angry mad grumpy enfadado enojado molesto", "😠 😡 😤 🤬"),
  topic("ok yes like thumbs good vale si bien", "👍 👌 ✅"),
  topic("thanks thank gracias", "🙏 🥰 😊"),
  topic("hi hello hey bye hola adios chao buenas", "👋"),
  topic("party celebrate birthday yay fiesta cumple cumpleanos celebrar", "🥳 🎉 🎂 🎊 👏"),
  topic("cool chill guay genial", "😎"),
  topic("kiss beso besos", "😘 💋 😚"),
  topic("coffee morning cafe", "☕"),
  topic("think hmm pensar pensando", "🤔"),
  topic("wow omg shock surprise sorpresa", "😱 😮 🤯 😲"),
  topic("sleep tired night dormir cansado sueno noche", "😴 💤 🥱"),
  topic("shy oops peek verguenza ups", "🙈 😳"),
  topic("clap bravo aplauso", "👏"),
  topic("run coming way voy llego camino", "🏃"),
  topic("cat gato michi", "🐱 😺 😹 😻"),
  topic("dog perro", "🐶 🐕"),
  topic("food hungry comida hambre yum", "🍕 🍔 😋 🤤"),
  topic("fire hot fuego", "🔥"),
];

const PICTOGRAPHS = /\p{Extended_Pictographic}/gu;
/** Skin tones, the mark that asks for the coloured picture, and what joins several to one. */
const BETWEEN_PICTOGRAPHS = /[\u{1F3FB}-\u{1F3FF}\uFE0F\u200D]/gu;

/** Null when there is nothing to look for. */
export function stickerQuery(typed: string): StickerQuery | null {
  const words = plainText(typed.replace(PICTOGRAPHS, " ").replace(BETWEEN_PICTOGRAPHS, " "));
  const emoji = new Set<string>(typed.match(PICTOGRAPHS));
  if (words) {
    const single = words.split(/\s+/);
    for (const { names, pictures } of STICKER_TOPICS) {
      // The beginning is enough while somebody types.
      const applies = names.some((name) => name.startsWith(words) || single.includes(name));
      for (const picture of applies ? pictures : []) emoji.add(picture);
    }
  }
  return words || emoji.size > 0 ? { words, emoji } : null;
}

export function stickerMatches(
  { words, emoji }: StickerQuery,
  { emoji: own = [], names = [] }: SearchableSticker,
) {
  if (own.some((one) => one.match(PICTOGRAPHS)?.some((part) => emoji.has(part)))) return true;
  return words !== "" && names.some((name) => plainText(name).includes(words));
}

function topic(names: string, pictures: string) {
  return { names: names.split(" "), pictures: pictures.split(" ") };
}

function plainText(text: string) {
  return text.normalize("NFD").replace(/\p{M}/gu, "").toLowerCase().trim();
}
