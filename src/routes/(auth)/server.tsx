export { ServerScreen as default } from "../../auth/ServerScreen";
