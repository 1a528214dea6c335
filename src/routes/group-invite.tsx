export { GroupInviteScreen as default } from "../people/GroupInviteScreen";
