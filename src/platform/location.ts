import * as System from "expo-location";
import { defineTask } from "expo-task-manager";
import type { DeviceLocation, Fix } from "./locationContract";

const BALANCED = System.Accuracy.Balanced;

export const location: DeviceLocation = {
  worksInBackground: true,
  access: () => System.getForegroundPermissionsAsync(),
  askAccess: () => System.requestForegroundPermissionsAsync(),
  backgroundAccess: () => System.getBackgroundPermissionsAsync(),
  askBackgroundAccess: () => System.requestBackgroundPermissionsAsync(),

  current: async () => fixOf(await System.getCurrentPositionAsync({ accuracy: BALANCED })),
  async lastKnown() {
    const last = await System.getLastKnownPositionAsync();
    return last && fixOf(last);
  },
  async watch({ distanceM, intervalMs }, listener) {
    const options = { accuracy: BALANCED, distanceInterval: distanceM, timeInterval: intervalMs };
    const subscription = await System.watchPositionAsync(options, (position) => listener(fixOf(position)));
    return () => subscription.remove();
  },
  addressesAt: ({ lat, lng }) => System.reverseGeocodeAsync({ latitude: lat, longitude: lng }),

  defineTask(name, run) {
    defineTask<{ locations?: System.LocationObject[] } | undefined>(name, async ({ data, error }) => {
      const fixes = error ? [] : (data?.locations ?? []);
      if (fixes.length > 0) await run(fixes.map(fixOf));
    });
  },
  isTaskRunning: (name) => System.hasStartedLocationUpdatesAsync(name),
  startTask: (name, { title, body, color }) =>
    System.startLocationUpdatesAsync(name, {
      accuracy: BALANCED,
      distanceInterval: 50,
      timeInterval: 60_000,
      deferredUpdatesInterval: 60_000,
      deferredUpdatesDistance: 100,
      pausesUpdatesAutomatically: false,
      activityType: System.ActivityType.Other,
      showsBackgroundLocationIndicator: false,
      foregroundService: {
        notificationTitle: title,
        notificationBody: body,
        notificationColor: color,
        killServiceOnDestroy: false,
      },
    }),
  stopTask: (name) => System.stopLocationUpdatesAsync(name),
};

function fixOf({ coords, timestamp }: System.LocationObject): Fix {
  const { latitude: lat, longitude: lng, accuracy, heading, speed } = coords;
  return { lat, lng, accuracyM: accuracy, heading, speedMps: speed, at: timestamp };
}
