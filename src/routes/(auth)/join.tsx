export { RegisterScreen as default } from "../../auth/signIn/RegisterScreen";
