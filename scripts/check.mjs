// npm run check: types, lint and translations in seconds.
import { ensureInstalled } from "./toolchain.mjs";

await ensureInstalled();
const { check } = await import("./steps.mjs");
await check().catch((error) => {
  console.error(error.message);
  process.exitCode = 1;
});
