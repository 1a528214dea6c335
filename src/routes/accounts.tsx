export { AccountsScreen as default } from "../auth/AccountsScreen";
