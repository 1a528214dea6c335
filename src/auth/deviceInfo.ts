import { APP_VERSION } from "../foundation/config";
import { language } from "../foundation/i18n";
import type { DeviceInfo } from "../model/account";
import { device } from "../platform/device";

/** The service refuses longer ones. */
const MAX_NAME = 64;

/** How this device introduces itself to the service. */
export function getDeviceInfo(): DeviceInfo {
  const name = [device.model, device.name].map((text) => text?.trim()).find(Boolean) ?? "Android";
  return {
    platform: device.platform,
    name: name.slice(0, MAX_NAME).trim(),
    appVersion: APP_VERSION,
    language: language(),
  };
}
