// npm run tour [word …]: goes through the app's screens in all sizes, colours, languages and letter sizes, puts
// their pictures into tour/ and tells what is cut, nameless or too small. Words narrow it: "chats 360 dark".
// The gallery of controls is in no build; it needs `npm run dev` and PAGES=http://localhost:8081 npm run tour.
import { ensureInstalled, projectNode, run } from "./toolchain.mjs";

await ensureInstalled();
const { buildWeb } = await import("./buildWeb.mjs");
const { findBrowser } = await import("./browser.mjs");

if (!process.env.PAGES) await buildWeb();
await run(projectNode(), ["scripts/run.mjs", "e2e/tour/main.ts", ...process.argv.slice(2)], {
  env: { CHROME: await findBrowser() },
}).catch(() => {
  process.exitCode = 1; // it has told why
});
