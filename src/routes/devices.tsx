export { DevicesScreen as default } from "../settings/devices/DevicesScreen";
