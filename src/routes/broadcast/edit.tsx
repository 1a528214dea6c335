export { EditBroadcastScreen as default } from "../../broadcast/EditBroadcastScreen";
