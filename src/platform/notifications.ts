/*
 * Fulfils the notifications contract with expo-notifications and expo-task-manager. defineTask
 * ties a name to its code; setUp registers a task by name and tells the system about buttons,
 * channels and what to do with arrivals in front. The other methods pass ids, content and times on
 * in the library's shapes, which the functions at the end build. Showing, dismissing and listing
 * what is shown go through withFreshList together.
 */
import * as System from "expo-notifications";
import { defineTask } from "expo-task-manager";
import { withFreshList } from "./freshNotifications";
import type {
  NotificationButton,
  NotificationChannel,
  NotificationContent,
  Notifications,
  NotificationTime,
} from "./notificationContract";

export const notifications: Notifications = {
  getsPushes: true,
  canSchedule: true,
  asksAnytime: true,
  goWhenRead: false,
  permission: async () => permissionOf(await System.getPermissionsAsync()),
  askPermission: async () => permissionOf(await System.requestPermissionsAsync()),
  pushToken: async (projectId) => (await System.getExpoPushTokenAsync({ projectId })).data,

  setUp({ task, isShownInFront, categories, channels }) {
    // The library asks this for what arrives while the app is in front. One answer decides on
    // banner, list and sound together; the badge is left to setBadge.
    System.setNotificationHandler({
      async handleNotification({ request: { content } }) {
        const { title, body, data } = content;
        const isShown = isShownInFront({ title, body, data });
        return {
          shouldShowBanner: isShown,
          shouldShowList: isShown,
          shouldPlaySound: isShown,
          shouldSetBadge: false,
        };
      },
    });
    // Whatever the system refuses here, it has from an earlier start or does without.
    const ignore = () => {};
    // Nothing here is awaited, and each call catches its own failure: setUp returns at once, and a
    // refused category doesn't keep the channels from being set.
    for (const [id, buttons] of Object.entries(categories)) {
      System.setNotificationCategoryAsync(id, buttons.map(actionOf)).catch(ignore);
    }
    System.registerTaskAsync(task).catch(ignore);
    for (const channel of channels) {
      System.setNotificationChannelAsync(channel.id, settingsOf(channel)).catch(ignore);
    }
  },
  defineTask(name, run) {
    // An event with an error never gets to run, and the task ends as if it were done.
    defineTask(name, ({ data, error }) => (error ? Promise.resolve() : run(data)));
  },

  ...withFreshList({
    async shown() {
      const all = await System.getPresentedNotificationsAsync();
      return all.map(({ date, request: { identifier, content } }) => ({
        ...{ id: identifier, title: content.title, data: content.data, shownAt: date },
      }));
    },
    async show(id, content) {
      // A trigger that names only a channel has no time to wait for: the notification shows at
      // once.
      const trigger = { channelId: content.channel };
      await System.scheduleNotificationAsync({ identifier: id, content: inputOf(content), trigger });
    },
    dismiss: (id) => System.dismissNotificationAsync(id),
  }),

  async scheduled() {
    const all = await System.getAllScheduledNotificationsAsync();
    return all.map(({ identifier, content }) => ({ id: identifier, data: content.data }));
  },
  async schedule(id, content, when) {
    const trigger = triggerOf(when, content.channel);
    await System.scheduleNotificationAsync({ identifier: id, content: inputOf(content), trigger });
  },
  cancel: (id) => System.cancelScheduledNotificationAsync(id),

  async setBadge(count) {
    await System.setBadgeCountAsync(count);
  },

  onResponse(listener) {
    const subscription = System.addNotificationResponseReceivedListener(listener);
    // The response that opened the app may have come before anybody listened. It is handed to each
    // new listener until forgetLastNotificationResponse clears it.
    const last = System.getLastNotificationResponse();
    if (last) listener(last);
    return () => subscription.remove();
  },
  forgetLastNotificationResponse: () => System.clearLastNotificationResponse(),
};

/** Android grants what it never asks for, and still shows nothing while the app is switched off in its settings. */
function permissionOf({ status, canAskAgain }: System.NotificationPermissionsStatus) {
  return { granted: status === "granted", canAskAgain };
}

/**
 * The channel is taken out because it belongs in the trigger, and the category moves to the name
 * that the library knows. Without isSilent the default sound plays.
 */
function inputOf({ category, isSilent, channel: _, ...content }: NotificationContent) {
  return {
    ...content,
    ...(category && { categoryIdentifier: category }),
    sound: isSilent ? false : "default",
  };
}

function triggerOf(when: NotificationTime, channelId: string): System.SchedulableNotificationTriggerInput {
  const { DATE, YEARLY } = System.SchedulableTriggerInputTypes;
  // Either one moment or a day that returns each year. The library counts months from 0, so month
  // 3, for March, goes in as 2; the minute is always 0.
  if ("at" in when) return { type: DATE, date: when.at, channelId };
  return { type: YEARLY, ...when, month: when.month - 1, minute: 0, channelId };
}

/**
 * A field turns the button into one that takes text. Unless opensApp is set, pressing it leaves
 * the app in the background.
 */
function actionOf({ action, title, field, opensApp = false }: NotificationButton): System.NotificationAction {
  return {
    identifier: action,
    buttonTitle: title,
    ...(field && { textInput: { submitButtonTitle: field.send, placeholder: field.placeholder } }),
    options: { opensAppToForeground: opensApp },
  };
}

function settingsOf(channel: NotificationChannel): System.NotificationChannelInput {
  const { AndroidImportance, AndroidNotificationVisibility, AndroidAudioUsage, AndroidAudioContentType } =
    System;
  const importance = {
    low: AndroidImportance.LOW,
    high: AndroidImportance.HIGH,
    max: AndroidImportance.MAX,
  }[channel.importance];
  // Sounds as a ringtone does, gets past Do Not Disturb and shows its content on the lock screen.
  const ringing = {
    audioAttributes: {
      usage: AndroidAudioUsage.NOTIFICATION_RINGTONE,
      contentType: AndroidAudioContentType.SONIFICATION,
    },
    bypassDnd: true,
    lockscreenVisibility: AndroidNotificationVisibility.PUBLIC,
  };
  // The order counts: ringing comes last, so that its PUBLIC replaces the PRIVATE before it. With
  // isSilent, a given sound is ignored and vibration is off. Android fixes sound and vibration
  // when a channel is created, so a change here needs a new channel id to reach phones that have
  // the old one.
  return {
    ...{ name: channel.name, importance },
    ...(channel.description && { description: channel.description }),
    ...(channel.vibration && { vibrationPattern: channel.vibration }),
    ...(channel.isSilent ? { sound: null, enableVibrate: false } : { sound: channel.sound ?? "default" }),
    lockscreenVisibility: AndroidNotificationVisibility.PRIVATE,
    ...(channel.rings && ringing),
  };
}
