// node scripts/sounds.mjs: makes the sounds of calls, assets/sounds/*.wav. Needed after a change here only: the files
// are kept in the repository.
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { root } from "./toolchain.mjs";

const STEP = 0.12;

/** Rings on the phone that is called: wooden bars over a soft bass, from D to G and back over A. */
const RINGTONE = {
  rate: 22_050,
  seconds: 32 * STEP,
  notes: [
    ...melody(
      "D5 . F#5 . A5 . D6 C#6 . A5 . . F#5 . A5 . G5 . B5 . D6 . F#6 E6 . D6 . . A5 . C#6 .",
      bar,
      0.34,
    ),
    ...melody("D4 . . . . . . . A3 . . . . . . . G3 . . . . . . . A3 . . . . . . .", bass, 0.36),
  ],
  echo: 3 * STEP,
};

/** What the caller hears while it rings: two quiet calls, then a pause. */
const RINGBACK = {
  rate: 16_000,
  seconds: 3,
  notes: [
    { start: 0.05, hertz: hertz("D5"), sound: hum, volume: 0.2 },
    { start: 0.05, hertz: hertz("A4"), sound: hum, volume: 0.2 },
    { start: 0.65, hertz: hertz("F#5"), sound: hum, volume: 0.2 },
    { start: 0.65, hertz: hertz("A4"), sound: hum, volume: 0.2 },
  ],
};

mkdirSync(join(root, "assets/sounds"), { recursive: true });
for (const [name, tune] of Object.entries({ ringtone: RINGTONE, ringback: RINGBACK })) {
  const file = wav(play(tune), tune.rate);
  writeFileSync(join(root, `assets/sounds/${name}.wav`), file);
  console.log(`${name}: ${tune.seconds.toFixed(2)} s, ${Math.round(file.length / 1024)} KB`);
}

function melody(line, sound, volume) {
  return line
    .split(" ")
    .map((name, step) => ({ name, start: step * STEP }))
    .filter(({ name }) => name !== ".")
    .map(({ name, start }) => ({ start, hertz: hertz(name), sound, volume }));
}

function hertz(name) {
  const semitone = { C: -9, D: -7, E: -5, F: -4, G: -2, A: 0, B: 2 }[name[0]] + (name.includes("#") ? 1 : 0);
  return 440 * 2 ** (Number(name.at(-1)) - 4 + semitone / 12);
}

/** What still sounds at the end goes on at the beginning, so that the loop has no seam. */
function play({ rate, seconds, notes, echo = 0 }) {
  const length = Math.round(rate * seconds);
  const samples = new Float64Array(length);
  const repeats = echo ? [1, 0.3, 0.12] : [1];
  for (const note of notes) {
    for (const [repeat, share] of repeats.entries()) {
      const first = Math.round((note.start + repeat * echo) * rate);
      for (let i = 0; i < rate * 1.5; i++) {
        samples[(first + i) % length] += note.sound(note.hertz, i / rate) * note.volume * share;
      }
    }
  }
  return samples;
}

function wave(hertz, time) {
  return Math.sin(2 * Math.PI * hertz * time);
}

/** Starting from nothing within some milliseconds, and ending in nothing: anything else would click. */
function swell(time, attack, end) {
  return Math.min(1, time / attack) * Math.min(1, Math.max(0, (end - time) / 0.12));
}

/** A wooden bar: its fourth partial gives the knock and is gone at once. */
function bar(hertz, time) {
  const tone = wave(hertz, time) * Math.exp(-time * 5.5);
  const knock = wave(hertz * 3.93, time) * Math.exp(-time * 26) * 0.3;
  return (tone + knock) * swell(time, 0.003, 1.5);
}

function bass(hertz, time) {
  return (wave(hertz, time) + wave(hertz * 2, time) * 0.35) * Math.exp(-time * 2.6) * swell(time, 0.012, 1.5);
}

function hum(hertz, time) {
  return (wave(hertz, time) + wave(hertz * 2, time) * 0.12) * swell(time, 0.05, 0.5);
}

/** One channel of 16 bits. */
function wav(samples, rate) {
  const file = Buffer.alloc(44 + samples.length * 2);
  file.write("RIFF", 0);
  file.writeUInt32LE(file.length - 8, 4);
  file.write("WAVEfmt ", 8);
  file.writeUInt32LE(16, 16);
  file.writeUInt16LE(1, 20);
  file.writeUInt16LE(1, 22);
  file.writeUInt32LE(rate, 24);
  file.writeUInt32LE(rate * 2, 28);
  file.writeUInt16LE(2, 32);
  file.writeUInt16LE(16, 34);
  file.write("data", 36);
  file.writeUInt32LE(samples.length * 2, 40);
  samples.forEach((sample, i) => {
    file.writeInt16LE(Math.round(Math.tanh(sample) * 32_767), 44 + i * 2);
  });
  return file;
}
