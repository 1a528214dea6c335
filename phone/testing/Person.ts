import type { Phone } from "../machine/Phone";
import type { View } from "../machine/Screen";
import { touchedAt } from "../machine/touches";

const PATIENCE_MS = 30_000;
/** Time for the screen to settle: no finger is faster. */
const FINGER_MS = 30;
const HOLD_MS = 600;

type Name = string | RegExp;

/** Uses a phone as people do, by what is written on it. Stops at the first mistake that the phone notices. */
export class Person {
  constructor(
    readonly name: string,
    readonly phone: Phone,
  ) {}

  /** Waits for it. Of several, the last one lies on top. */
  see(name: Name, fits?: (view: View) => boolean): Promise<View> {
    return this.wait(() => this.find(name, fits), `sees ${name}`);
  }

  async seeNoMore(name: Name) {
    await this.wait(() => !this.find(name), `no longer sees ${name}`);
  }

  /** Everything on the screen that is called like this. */
  seeAll(name: RegExp): string[] {
    const { screen } = this.phone.app;
    const names = screen.inFront().map((view) => screen.nameOf(view));
    return [...new Set(names.filter((shown) => name.test(shown)))];
  }

  press(name: Name) {
    return this.touch(name, 0);
  }

  /** The second time something else lies there. */
  async tapTwice(name: Name, other: Name, fits = isButton) {
    const first = await this.reach(name, fits);
    await this.touchAt(first, first, 0);
    await this.touchAt(await this.see(other, fits), first, 0);
  }

  hold(name: Name) {
    return this.touch(name, HOLD_MS, ({ kind }) => kind !== "RCTRawText");
  }

  /** The bar with the tabs is the phone's own. */
  async openTab(title: string) {
    const { screen } = this.phone.app;
    const isTab = ({ props }: View) => props.screenKey !== undefined && props.title === title;
    const tab = await this.wait(() => screen.all().find(isTab), `has a tab ${title}`);
    const bar = screen.parentOf(tab.tag)!;
    const provenance = bar.props.navStateRequest.baseProvenance + 1;
    screen.emit(bar, "topTabSelected", { selectedScreenKey: tab.props.screenKey, provenance });
  }

  async write(label: string, text: string) {
    const field = await this.reach(label, ({ kind }) => kind === "AndroidTextInput");
    this.phone.app.screen.emit(field, "topChange", { text, eventCount: 1 });
  }

  /** In points, to the right and down. */
  async drag(name: Name, x: number, y: number) {
    await this.phone.app.gestures.drag(await this.reach(name), { x, y });
  }

  /** A finger comes down on a place in it, and goes a way; both in points. */
  async slide(name: Name, from: { x: number; y: number }, way: { x: number; y: number }) {
    const { view, x, y } = touchedAt(await this.reach(name), from.x, from.y)!;
    const { screen } = this.phone.app;
    const at = (part: number) => ({
      ...{ target: view.tag, identifier: 1, locationX: x, locationY: y, timestamp: performance.now() },
      ...{ pageX: from.x + part * way.x, pageY: from.y + part * way.y },
    });
    const tell = (type: string, touch: object, touches: object[]) =>
      screen.emit(view, type, { ...touch, touches, changedTouches: [touch] });
    tell("topTouchStart", at(0), [at(0)]);
    for (const part of [0.5, 1]) {
      await pause(FINGER_MS);
      tell("topTouchMove", at(part), [at(part)]);
    }
    tell("topTouchEnd", at(1), []);
  }

  /** What the system asks in front of the app, as whether it may use the camera. */
  async answer(about: string, answer: unknown) {
    await this.wait(() => this.phone.question?.about === about, `is asked about ${about}`);
    this.phone.question?.answer(answer);
    await this.wait(() => this.phone.isAppInFront, "has the app back");
  }

  private async touch(name: Name, ms: number, fits = isButton) {
    const view = await this.reach(name, fits);
    await this.touchAt(view, view, ms);
  }

  /** Nothing is measured here, so each view counts as a place of its own. */
  private async touchAt(view: View, place: View, ms: number) {
    const { screen } = this.phone.app;
    const at = { pageX: 100 * place.tag, pageY: 9, timestamp: performance.now() };
    const touch = { target: view.tag, identifier: 1, ...at };
    screen.emit(view, "topTouchStart", { ...touch, touches: [touch], changedTouches: [touch] });
    // The app counts from when it hears of the finger, which on a busy machine is late. A tap leaves nothing to count.
    if (ms > 0) await new Promise(setImmediate).then(() => pause(ms));
    screen.emit(view, "topTouchEnd", { ...touch, touches: [], changedTouches: [touch] });
  }

  private async reach(name: Name, fits?: (view: View) => boolean): Promise<View> {
    await this.see(name, fits);
    await pause(FINGER_MS);
    return this.see(name, fits);
  }

  private async wait<Found>(look: () => Found | undefined, wish: string): Promise<NonNullable<Found>> {
    const patientUntil = Date.now() + PATIENCE_MS;
    for (;;) {
      this.phone.problems.check();
      const found = look();
      if (found) return found;
      if (Date.now() > patientUntil)
        throw new Error(`It isn't so that ${this.name} ${wish}.\n${this.phone.describe()}`);
      await pause(10);
    }
  }

  private find(name: Name, fits: (view: View) => boolean = () => true): View | undefined {
    const { screen } = this.phone.app;
    const isCalled = (shown: string) => (typeof name === "string" ? shown === name : name.test(shown));
    return screen.inFront().findLast((view) => fits(view) && isCalled(screen.nameOf(view)));
  }
}

function isButton({ props }: View) {
  return props.accessible && !props.accessibilityState?.disabled;
}

function pause(ms: number) {
  return new Promise((done) => setTimeout(done, ms));
}
