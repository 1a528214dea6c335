export { ServerScreen as default } from "../../auth/signIn/ServerScreen";
