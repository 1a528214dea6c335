export { CloseFriendsScreen as default } from "../../moments/CloseFriendsScreen";
