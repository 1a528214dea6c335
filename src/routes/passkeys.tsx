export { PasskeysScreen as default } from "../auth/passkeys/PasskeysScreen";
