/** What the app needs of the system's notifications. `id` names one of them: another one under it takes its place. */
export interface Notifications {
  /** From the service, also while the app is closed. */
  getsPushes: boolean;
  /** The system shows them at a time to come, also when the app is closed by then. */
  canSchedule: boolean;
  /** It may ask the person for them unasked. Pages need a click for that. */
  asksAnytime: boolean;
  /** Who reads a chat in the app finds its notification gone. On phones it stays until the person wipes it away. */
  goWhenRead: boolean;

  /** Null where there are none. */
  permission(): Promise<NotificationPermission | null>;
  askPermission(): Promise<NotificationPermission | null>;
  /** Where the push service reaches this installation. */
  pushToken(projectId: string): Promise<string>;

  /** Buttons, loudness, and what happens to those that come while the app is in front. */
  setUp(kinds: NotificationKinds): void;
  /** Of work that the system starts for pushes and buttons, also without a screen. At once while the app loads. */
  defineTask(name: string, run: (event: unknown) => Promise<void>): void;

  shown(): Promise<ShownNotification[]>;
  show(id: string, content: NotificationContent): Promise<void>;
  /** Does nothing when it is gone. */
  dismiss(id: string): Promise<void>;

  scheduled(): Promise<ScheduledNotification[]>;
  schedule(id: string, content: NotificationContent, when: NotificationTime): Promise<void>;
  cancel(id: string): Promise<void>;

  /** The number at the app's icon. Null where there is none. */
  setBadge: ((count: number) => Promise<void>) | null;

  /** Taps and buttons, beginning with the one that started the app. Answers how to stop listening. */
  onResponse(listener: (response: NotificationResponse) => void): () => void;
  /** Else a restarted app gets the last one again. */
  forgetLastNotificationResponse(): void;
}

export interface NotificationPermission {
  granted: boolean;
  canAskAgain: boolean;
}

export interface NotificationContent {
  title?: string;
  /** Small, beside the title. */
  subtitle?: string;
  body: string;
  /** For the app alone. */
  data: Record<string, unknown>;
  badge?: number;
  category?: string;
  channel: string;
  isSilent?: boolean;
}

export interface ShownNotification {
  id: string;
  title: string | null;
  data: unknown;
  /** In ms. */
  shownAt: number;
}

interface ScheduledNotification {
  id: string;
  data: unknown;
}

/** Once at a time in ms, or every year on a day; January is month 1. */
export type NotificationTime = { at: number } | { month: number; day: number; hour: number };

/** As the system hands it over: `data` may come as JSON text. */
export interface NotificationResponse {
  actionIdentifier: string;
  notification: {
    /** When it came, in ms. */
    date?: number;
    request: { identifier: string; content: { body?: string | null; data?: unknown; dataString?: string } };
  };
  /** Typed into the notification. */
  userText?: string;
}

export interface NotificationKinds {
  task: string;
  isShownInFront(notification: { title: string | null; body: string | null; data: unknown }): boolean;
  categories: Record<string, NotificationButton[]>;
  channels: NotificationChannel[];
}

export interface NotificationButton {
  action: string;
  title: string;
  /** With a field to write in. */
  field?: { placeholder: string; send: string };
  opensApp?: boolean;
}

export interface NotificationChannel {
  id: string;
  name: string;
  description?: string;
  importance: "low" | "high" | "max";
  /** Pauses and buzzes in ms; without it, the system's own. */
  vibration?: number[];
  isSilent?: boolean;
  /** A file of the app; without it, the system's own. */
  sound?: string;
  /** Rings like a phone: through "do not disturb", and to be read on the lock screen. */
  rings?: boolean;
}

/** What outside of the app can keep notifications away, and where its owner changes that. */
export interface NotificationSettings {
  /** Null where there is nothing to check. */
  read: ((channelIds: readonly string[]) => Promise<NotificationHealth>) | null;
  openFix(fix: { page: SettingsPage; channelId?: string }): Promise<void>;
}

export interface NotificationHealth {
  /** In lower case. */
  manufacturer: string;
  notificationsOn: boolean;
  channelsOff: string[];
  /** Null where the system doesn't tell. */
  backgroundRestricted: boolean | null;
  /** The level of Android's interfaces. */
  sdk: number;
  /** Whether a call may fill the screen of a locked phone. */
  ringScreenAllowed: boolean;
  batteryUnrestricted: boolean;
}

export type SettingsPage = "notifications" | "channel" | "app" | "ring-screen" | "battery";
