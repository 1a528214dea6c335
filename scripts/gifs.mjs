// node scripts/gifs.mjs [name …]: draws the moving pictures that the local service offers, all or those whose names
// begin so. What is drawn stands in assets/art/gifs.mjs; the files (assets/art-built/gifs) are kept in the repository,
// so this is needed after a change to a drawing only.
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { chromium } from "playwright-core";
import { gifs } from "../assets/art/gifs.mjs";
import { drawing } from "../assets/art/kit/svg.mjs";
import { findBrowser } from "./browser.mjs";
import { root } from "./toolchain.mjs";

const FOLDER = join(root, "assets/art-built/gifs");
const FRAMES = 14;
const FRAME_MS = 90;
const WIDTH = 280;
const DRAWN_WIDTH = 512;

const wanted = process.argv.slice(2);
mkdirSync(FOLDER, { recursive: true });
const browser = await chromium.launch({ executablePath: await findBrowser(), args: ["--no-sandbox"] });
try {
  const page = await browser.newPage();
  for (const [name, gif] of Object.entries(gifs)) {
    if (wanted.length > 0 && !wanted.some((beginning) => name.startsWith(beginning))) continue;
    const height = Math.round((gif.height * WIDTH) / DRAWN_WIDTH);
    const frames = Array.from({ length: FRAMES }, (_, index) => frameOf(gif, index / FRAMES));
    const pictures = await page.evaluate(paint, { frames, width: WIDTH, height });
    const file = animation(
      pictures.map((picture) => Buffer.from(picture, "base64")),
      WIDTH,
      height,
    );
    writeFileSync(join(FOLDER, `${name.replaceAll(" ", "-")}.webp`), file);
    console.log(`${name}: ${Math.round(file.length / 1024)} KB`);
  }
} finally {
  await browser.close();
}

function frameOf({ height, ground: [top, foot], draw }, time) {
  const shade = `<linearGradient id="ground" x2="0" y2="1"><stop stop-color="${top}"/><stop offset="1" stop-color="${foot}"/></linearGradient>`;
  const ground = `<rect width="${DRAWN_WIDTH}" height="${height}" fill="url(#ground)" stroke="none"/>`;
  return drawing(DRAWN_WIDTH, height, ground + draw(time), shade);
}

/** Runs in the page, and answers each frame as a WebP file in base64. */
async function paint({ frames, width, height }) {
  const canvas = document.createElement("canvas");
  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext("2d", { alpha: false });
  context.imageSmoothingQuality = "high";
  const pictures = [];
  for (const svg of frames) {
    const image = new Image();
    image.src = URL.createObjectURL(new Blob([svg], { type: "image/svg+xml" }));
    await image.decode();
    context.drawImage(image, 0, 0, width, height);
    pictures.push(canvas.toDataURL("image/webp", 0.62).split(",")[1]);
  }
  return pictures;
}

/** One WebP file that plays those of the same size without end. */
function animation(pictures, width, height) {
  const size = Buffer.concat([number(width - 1, 3), number(height - 1, 3)]);
  const HAS_ANIMATION = 2;
  const NOT_BLENDED = 2;
  return chunk(
    "RIFF",
    Buffer.from("WEBP"),
    chunk("VP8X", number(HAS_ANIMATION, 4), size),
    chunk("ANIM", number(0, 4), number(0, 2)),
    ...pictures.map((picture) =>
      chunk("ANMF", ...[number(0, 6), size, number(FRAME_MS, 3), number(NOT_BLENDED, 1)], pictureIn(picture)),
    ),
  );
}

/** Browsers put the colours of the screen before it. */
function pictureIn(file) {
  let start = 12; // after the head of the file
  while (file.toString("latin1", start, start + 4) !== "VP8 ")
    start += 8 + evenly(file.readUInt32LE(start + 4));
  return file.subarray(start, start + 8 + evenly(file.readUInt32LE(start + 4)));
}

function evenly(length) {
  return length + (length % 2);
}

function chunk(name, ...parts) {
  const content = Buffer.concat(parts);
  return Buffer.concat([
    Buffer.from(name),
    number(content.length, 4),
    content,
    Buffer.alloc(content.length % 2),
  ]);
}

function number(value, bytes) {
  const buffer = Buffer.alloc(bytes);
  buffer.writeUIntLE(value, 0, bytes);
  return buffer;
}
