// node scripts/art.mjs [folder | folder/name …]: draws the app's pictures, all or some, and makes the files that it
// ships. What is drawn stands in assets/art/*.mjs; the drawings (assets/art/<folder>/<name>.svg) and the pictures
// (assets/art-built/<folder>/<name>) are kept in the repository, so this is needed after a change to a drawing only.
import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { chromium } from "playwright-core";
import { app, icons, smallWindow, welcome } from "../assets/art/brand.mjs";
import { covers } from "../assets/art/covers.mjs";
import { illustrations } from "../assets/art/illustrations.mjs";
import { stickers } from "../assets/art/stickers.mjs";
import { wallpapers } from "../assets/art/wallpapers.mjs";
import { findBrowser } from "./browser.mjs";
import { root } from "./toolchain.mjs";

/** `size` in pixels: three for each point of the largest place where a picture is shown on a phone. */
const FOLDERS = {
  stickers: { drawings: stickers, size: [512, 512] },
  wallpapers: { drawings: wallpapers, size: [1080, 2400] },
  illustrations: { drawings: illustrations, size: [512, 512] },
  covers: { drawings: covers, size: [1280, 720] },
  welcome: { drawings: welcome, size: [1140, 1140] },
  icons: { drawings: icons, size: [192, 192] },
  // Only PNG files become icons of a phone. The store wants the first one large.
  app: { drawings: app, size: [432, 432], type: "png" },
  "small-window": { drawings: smallWindow, size: [96, 96], type: "png" },
};
const SIZES = {
  "welcome/glow": [320, 320],
  "app/icon": [1024, 1024],
  "app/favicon": [96, 96],
  "app/notification": [96, 96],
  "app/splash": [680, 680],
};

const wanted = process.argv.slice(2);
const browser = await chromium.launch({ executablePath: await findBrowser(), args: ["--no-sandbox"] });
try {
  const page = await browser.newPage();
  for (const [folder, { drawings, size, type = "webp" }] of Object.entries(FOLDERS)) {
    for (const [id, draw] of Object.entries(drawings)) {
      const name = `${folder}/${id}`;
      if (wanted.length && !wanted.includes(folder) && !wanted.includes(name)) continue;
      const svg = draw();
      write(`assets/art/${name}.svg`, svg);
      const [width, height] = SIZES[name] ?? size;
      const picture = await page.evaluate(paint, { svg, width, height, type });
      const bytes = Buffer.from(picture, "base64");
      write(`assets/art-built/${name}.${type}`, bytes);
      console.log(`${name}: ${Math.round(bytes.length / 1024)} KB`);
    }
  }
} finally {
  await browser.close();
}

function write(path, content) {
  mkdirSync(join(root, dirname(path)), { recursive: true });
  writeFileSync(join(root, path), content);
}

/** Runs in the page, and answers the picture in base64. Drawn twice as large, then shrunk: this smooths the rims. */
async function paint({ svg, width, height, type }) {
  const drawing = new Image();
  drawing.src = URL.createObjectURL(new Blob([svg], { type: "image/svg+xml" }));
  await drawing.decode();
  const large = new OffscreenCanvas(width * 2, height * 2);
  large.getContext("2d").drawImage(drawing, 0, 0, width * 2, height * 2);
  const canvas = document.createElement("canvas");
  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext("2d");
  context.imageSmoothingQuality = "high";
  context.drawImage(large, 0, 0, width, height);
  return canvas.toDataURL(`image/${type}`, 0.86).split(",")[1];
}
