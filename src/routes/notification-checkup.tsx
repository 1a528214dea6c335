export { NotificationCheckupScreen as default } from "../notifications/checkup/NotificationCheckupScreen";
