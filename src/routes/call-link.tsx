export { CallLinkScreen as default } from "../call-ui/links/CallLinkScreen";
