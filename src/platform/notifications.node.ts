/*
 * Plays the phone's notifications in memory, so that tests can drive them and look at the result.
 * notificationPhone holds the state that the notifications object reads and changes, while push
 * and respond act from outside: they lead to present, to the registered tasks or to the listeners.
 * Whether the app is in front, as appState tells, helps to decide which of them get something.
 */
import { appState } from "./appState";
import type {
  NotificationContent,
  NotificationKinds,
  NotificationResponse,
  Notifications,
  NotificationTime,
  ShownNotification,
} from "./notificationContract";

type Shown = ShownNotification & { content: NotificationContent };

/** For tests: the phone's side. It keeps to what the library and Android do with the same calls. */
export const notificationPhone = {
  isAllowed: true as boolean | null,
  /** What the person says when they are asked. */
  answer: true,
  asked: 0,
  badge: 0,
  /** The oldest first. */
  shown: [] as Shown[],
  scheduled: new Map<string, { content: NotificationContent; when: NotificationTime }>(),
  kinds: null as NotificationKinds | null,
  tasks: new Map<string, (event: unknown) => Promise<void>>(),
  listeners: new Set<(response: NotificationResponse) => void>(),
  lastResponse: null as NotificationResponse | null,
  /** Makes each call fail that lists something. */
  isBroken: false,

  reset() {
    // Kinds, tasks, listeners and the counter behind shownAt outlast a reset, so what was
    // registered once still works in the next test.
    Object.assign(this, { isAllowed: true, answer: true, asked: 0, badge: 0, shown: [], lastResponse: null });
    this.scheduled.clear();
    this.isBroken = false;
  },

  /** What the service's push provider delivers. One with words is shown by the system itself. */
  async push({ id, title, body, data }: { id: string; title?: string; body?: string; data: object }) {
    if (title || body) {
      const content = { ...{ title, body: body ?? "" }, channel: "messages", data: { ...data } };
      return present(id, content);
    }
    // Without words nothing is shown. The tasks get the data as JSON text, under body and under
    // dataString, and push waits for all of them.
    const dataString = JSON.stringify(data);
    const event = { notification: null, data: { body: dataString, dataString } };
    await Promise.all([...this.tasks.values()].map((run) => run(event)));
  },

  /** The person uses a button, with or without the app. */
  async respond(id: string, actionIdentifier: string, userText?: string) {
    // The id must belong to a shown notification, or this throws.
    const { data } = this.shown.find((one) => one.id === id)!;
    const response = (content: object) => ({
      ...{ actionIdentifier, userText },
      notification: { request: { identifier: id, content } },
    });
    // Read before the listeners run, so that nothing they change decides about the tasks.
    const isInFront = appState.current() === "active";
    this.lastResponse = response({ data });
    for (const listener of this.listeners) listener(this.lastResponse);
    // Tasks find the data as JSON text under dataString, where listeners get it as an object.
    const event = response({ dataString: JSON.stringify(data) });
    if (!isInFront) await Promise.all([...this.tasks.values()].map((run) => run(event)));
  },
};

export const notifications: Notifications = {
  getsPushes: true,
  canSchedule: true,
  asksAnytime: true,
  goWhenRead: false,
  permission: async () => permission(),
  async askPermission() {
    notificationPhone.asked++;
    // Only an open question, null, takes the answer: a true or false stays, though asked still
    // counts up.
    notificationPhone.isAllowed ??= notificationPhone.answer;
    return permission();
  },
  pushToken: async (projectId) => `token of ${projectId}`,

  setUp(kinds) {
    notificationPhone.kinds = kinds;
  },
  defineTask(name, run) {
    notificationPhone.tasks.set(name, run);
  },

  async shown() {
    refuseWhenBroken();
    return notificationPhone.shown.map(({ content: _, ...one }) => one);
  },
  show: async (id, content) => present(id, content),
  async dismiss(id) {
    notificationPhone.shown = notificationPhone.shown.filter((one) => one.id !== id);
  },

  async scheduled() {
    refuseWhenBroken();
    return [...notificationPhone.scheduled].map(([id, { content }]) => ({ id, data: content.data }));
  },
  async schedule(id, content, when) {
    notificationPhone.scheduled.set(id, { content: copy(content), when });
  },
  async cancel(id) {
    notificationPhone.scheduled.delete(id);
  },

  async setBadge(count) {
    notificationPhone.badge = count;
  },

  onResponse(listener) {
    notificationPhone.listeners.add(listener);
    // A listener that comes after the response gets it at once. So does each later one, until the
    // response is forgotten.
    if (notificationPhone.lastResponse) listener(notificationPhone.lastResponse);
    return () => notificationPhone.listeners.delete(listener);
  },
  forgetLastNotificationResponse() {
    notificationPhone.lastResponse = null;
  },
};

/**
 * A counter instead of a clock: two notifications of the same millisecond still have an order.
 */
let shownAt = 0;

function present(id: string, given: NotificationContent) {
  const content = copy(given);
  const { title = null, body, data } = content;
  const isInFront = appState.current() === "active";
  // In front, only a plain false holds a notification back; before setUp, kinds is null and it
  // shows.
  if (isInFront && notificationPhone.kinds?.isShownInFront({ title, body, data }) === false) return;
  if (!isInFront && !title && !body) return;
  // The same id takes the place of the earlier one and moves to the end: with a and b shown, a
  // again leaves b, a.
  const others = notificationPhone.shown.filter((one) => one.id !== id);
  notificationPhone.shown = [...others, { id, title, data, shownAt: ++shownAt, content }];
}

/** The system keeps them as JSON. */
function copy(content: NotificationContent): NotificationContent {
  // A key that is undefined is gone afterwards, and a Date in the data comes back as text.
  return JSON.parse(JSON.stringify(content));
}

function refuseWhenBroken() {
  if (notificationPhone.isBroken) throw new Error("A list of notifications could not be fetched");
}

function permission() {
  const { isAllowed } = notificationPhone;
  // Null counts as not asked yet: not granted, but open to a question. After false, neither holds.
  return { granted: isAllowed === true, canAskAgain: isAllowed === null };
}
