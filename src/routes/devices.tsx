export { DevicesScreen as default } from "../settings/DevicesScreen";
