import type { BrowserContext } from "playwright-core";
import { type Language, LONG_TEXTS } from "./looks";

/** Pages opened from now on speak it. */
export async function speak(context: BrowserContext, language: Language) {
  if (language === "english") return;
  await context.addInitScript(() => {
    Object.defineProperty(navigator, "languages", { get: () => ["es-ES"] });
  });
  if (language === "long") await context.addInitScript(replaceSpanish, LONG_TEXTS);
}

/** Runs in the page before the app: changes the Spanish catalogue as soon as the bundle has made it. */
function replaceSpanish(texts: Record<string, string>) {
  type Factory = (...args: unknown[]) => void;
  type Define = (factory: Factory, ...rest: unknown[]) => void;
  let define: Define;
  Object.defineProperty(window, "__d", {
    configurable: true,
    get: () => define,
    set(original: Define) {
      define = (factory, ...rest) =>
        original(
          (...args) => {
            factory(...args);
            const { exports } = args[4] as { exports: Record<string, unknown> };
            if (exports?.Cancel === "Cancelar") Object.assign(exports, texts);
          },
          ...rest,
        );
    },
  });
}
