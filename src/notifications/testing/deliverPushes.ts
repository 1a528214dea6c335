import type { startService } from "../../../service/testing/people";
import { notificationPhone } from "../../platform/notifications.node";

type Service = Awaited<ReturnType<typeof startService>>;
export type Pushes = ReturnType<NonNullable<Service["controls"]>["pushes"]>;

/** Brings this phone what the service has pushed to a device since the last time; `reach` says how it gets through. */
export async function deliverPushes(
  { controls }: Service,
  to: string,
  reach = (pushes: Pushes) => pushes,
): Promise<Pushes> {
  const pushes = reach(controls!.pushes({ empty: true }).filter(({ deviceId }) => deviceId === to));
  for (const push of pushes) await notificationPhone.push(push);
  return pushes;
}
