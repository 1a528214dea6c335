export { BroadcastScreen as default } from "../../broadcast/BroadcastScreen";
