export { CallScreen as default } from "../../call-ui/CallScreen";
