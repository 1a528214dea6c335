/*
 * Builds small files of many formats byte by byte, runs `forgetPlace` on them and compares the
 * bytes before and after. A file is a latin1 string in which one character is one byte, so string
 * lengths serve as offsets; `cleaned` writes it out, has it changed and reads the same path again.
 * One table holds files that must lose `PLACE` without anything moving, the other holds files that
 * must come back unchanged. The helpers at the end make the nested parts and compute their
 * lengths.
 */
import { crc32 } from "node:zlib";
import { expect, test } from "vitest";
import { readFile, writeFile } from "../testing/files";
import { forgetPlace } from "./forgetPlace";

const PLACE = "+52.5163+013.3777/";
const FILM = "sights and sounds";
/** A note that the photo stands on its side. */
const SIDE = "\x01\x12\0\x03\0\0\0\x01\0\x06\0\0";
/** Longer than what is read at once. */
const LONG = FILM.repeat(20_000);

const ftyp = box("ftyp", "isom\0\0\0\0isom");
/**
 * The place stands in three spots here, and `moov` below carries them both at its own level and
 * inside a track. The \x12 in the first is 18, the length of `PLACE`.
 */
const talkative = [
  box("udta", box("\xa9xyz", `\0\x12\x15\xc7${PLACE}`), box("loci", PLACE)),
  box("meta", "\0\0\0\0", box("hdlr", `${"\0".repeat(8)}mdta${"\0".repeat(13)}`), box("ilst", PLACE)),
];
const track = (...more: string[]) => box("trak", box("tkhd", "track"), box("mdia", FILM), ...more);
const moov = box("moov", box("mvhd", "film"), ...talkative, track(...talkative));
/**
 * A short length of 1 says that the real one follows in eight bytes: four zeros and four from
 * `number`. It counts the head of 16 too, so 340,000 bytes of content give 340,016.
 */
const long = `\0\0\0\x01mdat${"\0".repeat(4)}${number(16 + LONG.length, 4)}${LONG}`;

const heic = (() => {
  // The 6 is the number of bytes, "Exif" and two zeros, that lie between it and the notes.
  const exif = `\0\0\0\x06Exif\0\0${notes()}`;
  const parts = (at: number) => {
    const entry = (id: number, offset: number, length: number) =>
      `${number(id, 2)}\0\0\0\0${number(1, 2)}${number(offset, 4)}${number(length, 4)}`;
    const kind = (id: number, name: string) => box("infe", `\x02\0\0\0${number(id, 2)}\0\0${name}\0`);
    const lists = [
      box("iinf", "\0\0\0\0", number(2, 2), kind(1, "hvc1"), kind(2, "Exif")),
      box("hdlr", `${"\0".repeat(8)}pict${"\0".repeat(13)}`),
      box(
        "iloc",
        `\x01\0\0\0\x44\0${number(2, 2)}`,
        entry(1, at, FILM.length),
        entry(2, at + FILM.length, exif.length),
      ),
    ];
    return ftyp + box("meta", "\0\0\0\0", ...lists);
  };
  // The offsets in `iloc` depend on how long everything before them is. They take four bytes
  // whatever their value, so a first call with 0 gives the right length, and 8 more for the head
  // of `mdat` gives where the content starts.
  return parts(parts(0).length + 8) + box("mdat", FILM, exif);
})();

/** With a track that lies in pieces between the others. */
const withNotes = (kind: string, note: string) => {
  const start = ftyp.length + 8 + FILM.length;
  const [one, size] = [number(1, 4), number(note.length, 4)];
  // Three notes of equal size lie in two chunks: the first chunk holds two, the second one. With
  // `PLACE` as the note, the first chunk starts at 20 + 8 + 17 = 45 and the second at 45 + 2 * 18
  // + 17 = 98, which matches the order in `content`.
  const tables = box(
    "stbl",
    box("stsz", "\0\0\0\0", "\0\0\0\0", number(3, 4), size.repeat(3)),
    box("stsc", "\0\0\0\0", number(2, 4), one, number(2, 4), one, number(2, 4), one, one),
    box("stco", "\0\0\0\0", number(2, 4), number(start, 4), number(start + 2 * note.length + FILM.length, 4)),
  );
  const notes = box("mdia", box("hdlr", `${"\0".repeat(8)}${kind}`), box("minf", tables));
  const content = [FILM, note, note, FILM, note, FILM];
  return ftyp + box("mdat", ...content) + box("moov", track(), box("trak", notes));
};

/** A dashboard's: a list tells where its notes lie between the pictures. */
const dashboard = (() => {
  const note = box("free", `GPS ${PLACE}`);
  // The first entry gives the real note, at 45 and 30 bytes long. The second gives the same length
  // at 28, where the pictures begin, and these must survive although the list names them.
  const list = [ftyp.length + 8 + FILM.length, ftyp.length + 8].map(
    (at) => number(at, 4) + number(note.length, 4),
  );
  return ftyp + box("mdat", FILM, note, FILM) + box("moov", track(), box("gps ", "\0".repeat(8), ...list));
})();

const webm = (() => {
  // The leading \x01 announces a size of eight bytes in all. `number` fills six of them, so a zero
  // goes in between.
  const element = (id: string, content: string) => `${id}\x01\0${number(content.length, 6)}${content}`;
  const parts =
    element("\x1f\x43\xb6\x75", FILM) + element("\x12\x54\xc3\x67", PLACE) + element("\xae", FILM);
  // Seven bytes of \xff after the \x01 mean that the size is unknown, so the parts simply run to
  // the end of the file. The row that was cut short puts 9999 there instead, more than the file
  // holds.
  return `${element("\x1a\x45\xdf\xa3", "webm")}\x18\x53\x80\x67\x01${"\xff".repeat(7)}${parts}`;
})();

const reversed = (value: number, bytes: number) =>
  Buffer.from(number(value, bytes), "latin1").reverse().toString("latin1");
/**
 * The stated length leaves out the filler byte: `FILM` is given as 17 but takes 18, since the next
 * chunk must start at an even offset.
 */
const riff = (kind: string, content: string) =>
  kind + reversed(content.length, 4) + content.padEnd(2 * Math.ceil(content.length / 2), "\0");

const raw = (() => {
  const entry = (tag: number, type: number, count: number, value: number) =>
    reversed(tag, 2) + reversed(type, 2) + reversed(count, 4) + reversed(value, 4);
  const words = `<exif:GPSLatitude>${PLACE}`;
  // That is 8 for the header, 2 for the count, 12 for each of three entries and 4 for the link to
  // a next list: 50.
  const start = 8 + 2 + 3 * 12 + 4; // behind the first list
  const film = entry(273, 4, 1, start);
  // With 17 bytes of film and 36 of words, the second list starts at 50 + 17 + 36 = 103. Its one
  // entry points 18 further on, behind its own count, entry and link.
  const list = start + FILM.length + words.length;
  return [
    `II*\0${reversed(8, 4)}${reversed(3, 2)}${film}`,
    entry(700, 1, words.length, start + FILM.length),
    `${entry(0x8825, 4, 1, list)}\0\0\0\0${FILM}${words}`,
    `${reversed(1, 2)}${entry(2, 2, PLACE.length, list + 18)}\0\0\0\0${PLACE}`,
  ].join("");
})();

test.each([
  ["a film that tells about itself first", ftyp + moov + box("mdat", FILM)],
  ["one that does so last, behind more than is read at once", ftyp + long + moov],
  ["one in fragments", ftyp + moov + box("moof", ...talkative, box("traf", "1")) + box("mdat", FILM)],
  ["one with a maker's own words behind it", ftyp + moov + box("mdat", FILM) + box("sefd", PLACE)],
  [
    "one with something behind it that is no box",
    `${ftyp + moov + box("mdat", FILM)}\xff\xff\xffSEFT${PLACE}`,
  ],
  ["one with the whole way in it", withNotes("meta", PLACE)],
  ["one with the way in a track that only its maker knows", withNotes("ctbx", PLACE)],
  ["a drone's, with the way as subtitles", withNotes("text", `F/2.8, GPS (${PLACE})`)],
  ["a dashboard's, with the way between the pictures", dashboard],
  ["one with the way in empty room", ftyp + moov + box("free", PLACE) + box("mdat", FILM)],
  ["one that begins with empty room", box("wide") + ftyp + moov + box("mdat", FILM)],
  ["one made for browsers", webm],
  ["one of these that was cut short", webm.replace("\xff".repeat(7), `\0${number(9999, 6)}`).slice(0, -5)],
  [
    "an old camera's film, with the way between the pictures",
    riff(
      "RIFF",
      `AVI ${riff("LIST", `movi${riff("00dc", FILM)}${riff("01tx", `GPS ${PLACE}`)}`)}${riff("LIST", `INFO${PLACE}`)}`,
    ),
  ],
  [
    "one whose camera lost its power, so that lengths are missing",
    `RIFF\0\0\0\0AVI ${riff("LIST", `INFO${PLACE}`)}LIST\0\0\0\0movi${riff("00dc", FILM)}`,
  ],
  [
    "a song, which keeps its title",
    song(box("meta", "\0\0\0\0", box("ilst", box("\xa9nam", FILM), box("\xa9xyz", PLACE)))),
  ],
  ["a camera's raw photo in boxes", inBoxes(box("CMT1", FILM), box("CMT4", PLACE))],
  ["a photo as many phones take it", heic],
  ["a camera's raw photo", raw],
  [
    "a JPEG with something between its parts",
    `\xff\xd8${segment(0xe0, "JFIF")}\0\0${segment(0xe1, PLACE)}${FILM}`,
  ],
  ["a GIF", `GIF89a${LONG}!\xff\x0bXMP DataXMP<exif:GPSLatitude>${PLACE.padEnd(99)}\x01\xff\xfe\0\0;`],
  ["a GIF that tells it in blocks", `GIF89a!\xff\x0bXMP DataXMP\x12${PLACE}\x12${PLACE}\0${FILM}\x01;`],
  [
    "a JPEG with a film hung on",
    `\xff\xd8${segment(0xe0, "JFIF")}${segment(0xe1, `Exif\0\0${notes()}`)}${segment(0xe1, `xmp${PLACE}`)}` +
      `${segment(0xda, "scan")}${LONG}\xff\0\xff\xd9${ftyp}${talkative}`,
  ],
  ["a WebP", `RIFF\0\0\0\0WEBP${riff("VP8 ", FILM)}${riff("EXIF", notes())}${riff("XMP ", PLACE)}`],
])("%s says nothing of a place any more, and nothing in it has moved", async (_what, before) => {
  // Without this check a badly built sample could pass, as it would have no place to lose.
  expect(before).toContain(PLACE);
  const after = await cleaned(before);
  expect(after).not.toContain(PLACE);
  expect(after).toHaveLength(before.length);
  // The same length, the same first position and the same number of `FILM` pieces together show
  // that content was blanked where it stood and not cut out. Players rely on stored offsets, which
  // would otherwise point to the wrong bytes.
  expect(after.indexOf(FILM)).toBe(before.indexOf(FILM));
  expect(after.split(FILM)).toHaveLength(before.split(FILM).length);
  // A second run must find nothing more to change.
  expect(await cleaned(after)).toBe(after);
  // Samples made with `notes` start with a list of two entries. It must now count one, and the
  // entry kept is the one for the side, or the photo would be shown turned.
  if (before.includes("MM\0*")) expect(after).toContain(`MM\0*\0\0\0\x08\0\x01${SIDE}\0`);
});

test("the parts of a PNG that change are whole again", async () => {
  // The checksum covers the kind and the content. The expected file is built with this same
  // helper, so a chunk that was changed but kept its old checksum fails the comparison.
  const chunk = (kind: string, content: string) =>
    number(content.length, 4) + kind + content + number(crc32(Buffer.from(kind + content, "latin1")), 4);
  const png = (side: string, words: string) =>
    `\x89PNG\r\n\x1a\n${chunk("IHDR", "size")}${chunk("eXIf", side)}${words}${chunk("IDAT", FILM)}${chunk("IEND", "")}`;
  // The count drops from 2 to 1 and zeros fill up the old length, so the chunks behind stay where
  // they are.
  const plainNotes = `MM\0*\0\0\0\x08\0\x01${SIDE}`.padEnd(notes().length, "\0");
  const words = `XML:com.adobe.xmp\0${PLACE}`;
  const drawing = chunk("tEXt", "mxfile\0a drawing that can be changed");
  const after = await cleaned(png(notes(), chunk("iTXt", words) + drawing));
  // The chunk with the place gets another name and only zeros at its old length, while the
  // drawing's text chunk is left alone.
  expect(after).toBe(png(plainNotes, chunk("goNe", "\0".repeat(words.length)) + drawing));
});

// These guard against wiping too much. "The wide" has a box's name at offset 4, but its first byte
// is a letter and not below 9. In the old film, 17 bytes come without a filler, so the second
// chunk is read one byte late, at "0dc\x11"; that is no chunk's name, and reading stops there with
// nothing changed.
test.each([
  ["a letter", `Dear Ben, we met at ${PLACE}`],
  ["one with the name of a film's box in its first words", "The wide sea lay before us."],
  ["one about films", "The moov box tells where everything is."],
  [
    "an old film with odd lengths that nothing evens out",
    `RIFF\0\0\0\0AVI LIST\0\0\0\0movi${`00dc\x11\0\0\0${FILM}`.repeat(3)}`,
  ],
  ["an empty file", ""],
  ["a film with subtitles", withNotes("text", "Where are we? GPS 2 is off.")],
  ["a song", song("Its title")],
])("%s stays as it is", async (_what, content) => expect(await cleaned(content)).toBe(content));

async function cleaned(content: string): Promise<string> {
  const place = await writeFile("cache/sent", Buffer.from(content, "latin1"));
  await forgetPlace(place);
  return Buffer.from(await readFile(place)).toString("latin1");
}

/** What a camera writes: which side is up, and where it was. */
function notes() {
  // The list starts at 8 with a count of 2, and the last entry points to \x26, which is 38: 8 + 2
  // + 2 * 12 + 4, right behind the list, where the place begins.
  return `MM\0*\0\0\0\x08\0\x02${SIDE}\x88\x25\0\x04\0\0\0\x01\0\0\0\x26\0\0\0\0${PLACE}`;
}

function song(...notes: string[]) {
  // This brand sends the file down the way that empties boxes known to hold a place and keeps the
  // rest, which is how the title survives.
  return box("ftyp", "M4A ") + box("moov", box("udta", ...notes));
}

function inBoxes(...notes: string[]) {
  // The 16 bytes after the head of `uuid` are its identifier; the boxes inside are looked for only
  // behind them.
  return box("ftyp", "crx ") + box("moov", box("uuid", "\x85".repeat(16), ...notes));
}

function segment(marker: number, content: string) {
  // The length counts its own two bytes but not the marker, so "JFIF" gives 6.
  return `\xff${String.fromCharCode(marker)}${number(content.length + 2, 2)}${content}`;
}

function box(kind: string, ...contents: string[]) {
  const content = contents.join("");
  // The length includes the head of 8, so a box without content, such as the empty "wide", says 8.
  return number(8 + content.length, 4) + kind + content;
}

function number(value: number, bytes: number) {
  const buffer = Buffer.alloc(bytes);
  // Node writes at most six bytes this way and throws when a value doesn't fit, so a sample with
  // too large a number fails while it is built.
  buffer.writeUIntBE(value, 0, bytes);
  return buffer.toString("latin1");
}
