export { EncryptionScreen as default } from "../settings/EncryptionScreen";
