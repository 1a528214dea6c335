import { defineLocationTask } from "../../location/sharing/backgroundTask";
import { defineNotificationTask } from "../../notifications/backgroundTask";

export function defineBackgroundTasks() {
  defineLocationTask();
  defineNotificationTask();
}
