export { WrappedScreen as default } from "../../../wrapped/WrappedScreen";
