import type { AppRun } from "../machine/AppRun";
import type { Phone } from "../machine/Phone";
import { runTask } from "./notifications";
import { permission } from "./permissions";

/** Where the phone is, and who hears of it while no app is open. */
export class Whereabouts {
  latitude = 52.52;
  readonly tasks = new Set<string>();
}

/** expo-location and MapLibre, whose maps stay empty. */
export const places = (app: AppRun) => {
  const { whereabouts } = app.phone;
  const access = permission(app, "the location");
  const always = permission(app, "the location all the time");
  return {
    ExpoLocation: {
      getForegroundPermissionsAsync: access.known,
      requestForegroundPermissionsAsync: access.request,
      getBackgroundPermissionsAsync: always.known,
      requestBackgroundPermissionsAsync: always.request,
      getCurrentPositionAsync: () => positionOf(whereabouts),
      getLastKnownPositionAsync: () => positionOf(whereabouts),
      reverseGeocodeAsync: () => [{ name: "Luna", street: null, streetNumber: null, city: "Berlin" }],
      hasStartedLocationUpdatesAsync: (task: string) => whereabouts.tasks.has(task),
      startLocationUpdatesAsync(task: string, { foregroundService }: { foregroundService?: object }) {
        const allowed = foregroundService ? access : always;
        if (!allowed.known().granted) throw new Error("Not authorized to use background location services");
        if (foregroundService && !app.phone.isAppInFront) {
          throw new Error("Foreground service cannot be started when the application is in the background");
        }
        whereabouts.tasks.add(task);
      },
      stopLocationUpdatesAsync: (task: string) => void whereabouts.tasks.delete(task),
    },
    MLRNLogModule: { onLog: silent },
    MLRNLocationModule: { onUpdate: silent },
  };
};

/** There is nothing to tell. */
const silent = () => ({ remove() {} });

/** Whoever carries the phone walks on. The system starts the app for it when it must. */
export function walk(phone: Phone, latitude: number) {
  phone.whereabouts.latitude = latitude;
  phone.wake();
  for (const task of phone.whereabouts.tasks) {
    runTask(phone, task, { locations: [positionOf(phone.whereabouts)] });
  }
}

function positionOf({ latitude }: Whereabouts) {
  const coords = { latitude, longitude: 13.4, altitude: null, accuracy: 20, heading: null, speed: null };
  return { coords, timestamp: Date.now() };
}
