/*
 * Prints what happens in a reader's page when a message arrives: the time until it shows, the
 * React commits and the calls of Atomics.notify around it. A script put in before the app loads
 * collects these in window, and each of seven rounds clears the lists, has a friend say something
 * and reads them back.
 */
import { signIn } from "../../e2e/testing/signIn";
import { friendOnline, onStage, slowDown } from "./stage";
declare const probes: any;
export async function main() {
  await onStage(async (stage) => {
    const { service, phone } = stage;
    service.controls?.seed({ people: 2, chats: 1, messages: 300 });
    const page = await phone("reader");
    // Has to be added before signIn loads the page, because React looks for the hook while it
    // starts and the app must meet the wrapped WebSocket. The walk passes over a subtree whose
    // child is the same object as in the previous tree, as nothing was rendered there.
    await page.addInitScript(`window.commits = []; window.sqls = []; function didWork(f) { return [0, 1, 11, 14, 15].includes(f.tag) && (f.flags & 1) === 1; }
function nameOf(f) { const t = f.type; return t?.displayName ?? t?.name ?? t?.render?.name ?? t?.type?.name ?? "?"; }
function walk(f, counts) { if (didWork(f)) counts[nameOf(f)] = (counts[nameOf(f)] ?? 0) + 1; if (f.alternate && f.alternate.child === f.child) return; for (let c = f.child; c; c = c.sibling) walk(c, counts); }
window.__REACT_DEVTOOLS_GLOBAL_HOOK__ = { renderers: new Map(), supportsFiber: true, inject: () => 1, onScheduleFiberRoot() {}, onCommitFiberUnmount() {}, onPostCommitFiberRoot() {}, onCommitFiberRoot(id, root) { const at = performance.now(); const counts = {}; if (window.counting) walk(root.current, counts); window.commits.push({ at, counts }); } };
const S = window.WebSocket; window.WebSocket = class extends S { constructor(...a) { super(...a); this.addEventListener("message", ({ data }) => { if (String(data).includes("Are you there")) window.arrivedAt = performance.now(); }); } };
const aw = Atomics.notify; window.asks = []; Atomics.notify = function (...a) { window.asks.push(performance.now()); return aw.apply(Atomics, a); };`);
    await signIn(page, service.url, "p001");
    await page.getByRole("button", { name: "Person 2" }).first().click();
    await page.waitForTimeout(3000);
    const { friend, chatId } = await friendOnline(stage);
    await slowDown(page);
    for (let i = 0; i < 7; i++) {
      await page.waitForTimeout(1500);
      // Components are counted in the last round only, since walking the tree takes time and would
      // lengthen the commits of the others.
      await page.evaluate((c) => { (window as any).commits = []; (window as any).asks = []; (window as any).counting = c; }, i === 6);
      // The probe waits before the friend speaks. The number in the text keeps an earlier message
      // from being taken for this one.
      const arrival = page.evaluate((w) => probes.msFromArrivalTo(w), `Are you there? ${i}`);
      friend.say(chatId, `Are you there? ${i}`);
      const ms = await arrival;
      await page.waitForTimeout(500);
      // Times are relative to the arrival: a commit at 5,012 after an arrival at 5,000 becomes 12,
      // and one before it is negative.
      const r = await page.evaluate(() => { const x = window as any; return { c: x.commits.map((c: any) => [Math.round(c.at - x.arrivedAt), c.counts]), a: x.asks.map((t: number) => Math.round(t - x.arrivedAt)) }; });
      console.log(Math.round(ms), "commits", i < 6 ? r.c.map(([a]: any) => a).join(" ") : r.c.map(([a, c]: any) => `\n${a}: ` + Object.entries(c).sort((x: any, y: any) => y[1] - x[1]).slice(0, 40).map(([k, v]) => `${k}${v}`).join(" ")).join(""), "\n   sql", r.a.slice(0, 60).join(" "));
    }
  });
}
