export { WelcomeScreen as default } from "../../auth/signIn/WelcomeScreen";
