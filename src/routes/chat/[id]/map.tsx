export { ChatMapScreen as default } from "../../../location/ChatMapScreen";
