export { AccountsScreen as default } from "../auth/accounts/AccountsScreen";
