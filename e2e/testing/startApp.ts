import { type BrowserContext, chromium, type Page } from "playwright-core";
import { createService } from "../../service/createService";
import { createCamera } from "./camera";
import { lookFirst } from "./lookFirst";
import { register } from "./signIn";
import { follow } from "./whatPagesShow";

const PHONE = { viewport: { width: 412, height: 860 }, locale: "en-US", reducedMotion: "reduce" } as const;

/** The app in a browser, with a service of its own on a free port. PAGES names another build than dist/. */
export async function startApp() {
  const pages = process.env.PAGES;
  const service = await createService({ port: 0, dataDir: null, test: true, allowsPlaying: true, pages });
  const camera = createCamera();
  const browser = await chromium.launch({
    executablePath: process.env.CHROME,
    args: ["--no-sandbox", ...camera.browserArgs],
  });
  const phones = new Map<string, BrowserContext>();

  /** The same name again is another tab on the same phone. */
  async function openPhone(name: string, path = "/"): Promise<Page> {
    const phone = phones.get(name) ?? (await browser.newContext(PHONE));
    phones.set(name, phone);
    const page = await phone.newPage();
    follow(page);
    lookFirst(page);
    await page.goto(addressOf(name) + path);
    return page;
  }

  return {
    ...service,
    addressOf,
    camera,
    openPhone,

    /** Somebody who has just signed up, on a phone of their own. */
    async newcomer(displayName: string): Promise<Page> {
      const name = displayName.toLowerCase();
      const page = await openPhone(name);
      await register(page, addressOf(name), displayName);
      return page;
    },

    async close() {
      await browser.close();
      await service.close();
      camera.remove();
    },
  };

  /** Each name under localhost is a phone of its own. */
  function addressOf(name: string) {
    return service.url.replace("localhost", `${name}.localhost`);
  }
}
