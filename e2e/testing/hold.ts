import type { Page, Request, Route } from "playwright-core";

/** The next change that the page asks for there waits on its way until it is let through. */
export async function hold(page: Page, request: string) {
  const asked = Promise.withResolvers<Request>();
  const released = Promise.withResolvers<void>();
  const address = `**/v1/${request}`;
  let isFound = false;
  const stop = async (route: Route) => {
    if (isFound || route.request().method() === "GET") return route.fallback();
    isFound = true;
    asked.resolve(route.request());
    await released.promise;
    await route.continue();
  };
  await page.route(address, stop);
  return {
    isAsked: asked.promise,
    async release() {
      released.resolve();
      const answer = await (await asked.promise).response();
      await answer?.finished();
      await page.unroute(address, stop);
    },
  };
}
