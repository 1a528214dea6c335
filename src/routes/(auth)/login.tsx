export { LoginScreen as default } from "../../auth/signIn/LoginScreen";
