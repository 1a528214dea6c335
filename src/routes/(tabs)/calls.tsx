export { CallsScreen as default } from "../../call-ui/history/CallsScreen";
