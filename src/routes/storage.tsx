export { StorageScreen as default } from "../settings/storage/StorageScreen";
