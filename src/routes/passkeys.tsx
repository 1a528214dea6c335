export { PasskeysScreen as default } from "../auth/PasskeysScreen";
