export { SecurityCodeScreen as default } from "../../people/SecurityCodeScreen";
