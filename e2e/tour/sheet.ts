import type { Browser } from "playwright-core";
import { lookName } from "./looks";
import type { Visit } from "./tour";

/** Of a picture on the sheet. Few pictures stand there in full size. */
const SCALE = 0.5;
const FEW = 6;

/** All looks of one screen on one picture: a row for each reader. */
export async function drawSheet(browser: Browser, visits: Visit[]): Promise<Buffer> {
  const scale = visits.length > FEW ? SCALE : 1;
  const rows = Map.groupBy(visits, ({ look }) => `${look.language} ${look.letters}`);
  const html = [...rows.values()].map((row) => `<div>${row.map(figure).join("")}</div>`).join("");
  const page = await browser.newPage({ viewport: { width: 800, height: 600 } });
  try {
    await page.setContent(`<style>
      body { background: #888; display: inline-block; margin: 16px; font: 14px sans-serif; white-space: nowrap }
      figure { display: inline-block; margin: 0 16px 16px 0; vertical-align: top }
      img { display: block; zoom: ${scale} }
    </style>${html}`);
    return await page.locator("body").screenshot();
  } finally {
    await page.close();
  }
}

function figure({ look, picture }: Visit) {
  const source = `data:image/png;base64,${picture?.toString("base64")}`;
  return `<figure><figcaption>${lookName(look)}</figcaption><img src="${source}"></figure>`;
}
