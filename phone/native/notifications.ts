import type { AppRun } from "../machine/AppRun";
import { permission } from "./permissions";

interface Content {
  title?: string;
  subtitle?: string;
  body?: string;
  data?: object;
}

interface Notice {
  identifier: string;
  content: Content;
  date: number;
}

/** What the system shows and keeps for later, whether the app runs or not. */
export class NotificationTray {
  readonly shown = new Map<string, Notice>();
  readonly scheduled = new Map<string, { content: Content; trigger: object }>();
  readonly tasks = new Set<string>();
  /** How many tasks keep the app awake. */
  running = 0;
  /** Switched off in the phone's settings. */
  readonly channelsOff = new Set<string>();
  /** The last tap, for an app that starts with it. */
  response: object | null = null;
}

/** expo-notifications, expo-task-manager and react-native-notify-kit. */
export const notifications = (app: AppRun) => {
  const { phone } = app;
  const { tray } = phone;
  const allowed = permission(app, "notifications");

  const finishTask = () => {
    tray.running--;
    if (tray.running === 0 && !phone.isAppInFront) app.timers.rest();
  };
  const show = (identifier: string, content: Content) => {
    tray.shown.delete(identifier);
    tray.shown.set(identifier, { identifier, content, date: Date.now() });
  };
  return {
    ExpoNotificationPermissionsModule: {
      getPermissionsAsync: allowed.known,
      requestPermissionsAsync: allowed.request,
    },
    ExpoNotificationPresenter: {
      getPresentedNotificationsAsync: () => [...tray.shown.values()].map(noticeFor),
      dismissNotificationAsync: (identifier: string) => void tray.shown.delete(identifier),
    },
    ExpoNotificationScheduler: {
      scheduleNotificationAsync(identifier: string, content: Content, trigger: { type: string }) {
        if (trigger.type !== "channel") {
          tray.scheduled.set(identifier, { content, trigger });
        } else if (phone.isAppInFront) {
          const notification = noticeFor({ identifier, content, date: Date.now() });
          app.emitFrom("ExpoNotificationsHandlerModule", "onHandleNotification", {
            id: identifier,
            notification,
          });
          waiting.set(identifier, content);
        } else if (content.title || content.body) {
          show(identifier, content);
        }
        return identifier;
      },
      getAllScheduledNotificationsAsync: () =>
        [...tray.scheduled].map(([identifier, { content, trigger }]) => ({
          ...noticeFor({ identifier, content, date: 0 }).request,
          trigger,
        })),
      cancelScheduledNotificationAsync: (identifier: string) => void tray.scheduled.delete(identifier),
    },
    ExpoNotificationsHandlerModule: {
      handleNotificationAsync(identifier: string, { shouldShowList }: { shouldShowList: boolean }) {
        if (shouldShowList) show(identifier, waiting.get(identifier)!);
      },
    },
    ExpoNotificationsEmitter: {
      getLastNotificationResponse: () => tray.response,
      clearLastNotificationResponse() {
        tray.response = null;
      },
    },
    ExpoBackgroundNotificationTasksModule: {
      registerTaskAsync: (name: string) => void tray.tasks.add(name),
    },
    NotifeeApiModule: {
      getConstants: () => ({ ANDROID_API_LEVEL: 36 }),
      getNotificationSettings: async () => ({
        authorizationStatus: 1,
        android: { alarm: 1, fullScreenIntent: 1 },
      }),
      getPowerManagerInfo: async () => ({ manufacturer: "Google" }),
      isBatteryOptimizationEnabled: async () => false,
      isChannelBlocked: async (id: string) => tray.channelsOff.has(id),
    },
    HeadlessJsTaskSupport: { notifyTaskFinished: finishTask },
    ExpoTaskManager: {
      EVENT_NAME: TASK_EVENT,
      __expo_module_name__: "ExpoTaskManager",
      notifyTaskFinishedAsync: finishTask,
    },
  };
};

/** Asks the app before it is shown, as long as that is in front. */
const waiting = new Map<string, Content>();

const TASK_EVENT = "TaskManager.executeTask";

/** A push without words, or a button that doesn't open the app. The system starts the app for it when it must. */
export function runTasks(phone: TaskPhone, data: object) {
  for (const taskName of phone.tray.tasks) runTask(phone, taskName, data);
}

interface TaskPhone {
  tray: NotificationTray;
  app: AppRun;
}

export function runTask({ tray, app }: TaskPhone, taskName: string, data: object) {
  tray.running++;
  app.timers.goOn();
  app.emitFrom("ExpoTaskManager", TASK_EVENT, {
    data,
    error: null,
    executionInfo: { eventId: crypto.randomUUID(), taskName },
  });
}

/** As the library's native side hands them over. */
export function noticeFor({ identifier, content: { data, ...content }, date }: Notice) {
  const dataString = data && JSON.stringify(data);
  return { date, request: { identifier, trigger: null, content: { ...content, dataString } } };
}
