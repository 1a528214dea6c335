export { BroadcastListsScreen as default } from "../../broadcast/BroadcastListsScreen";
