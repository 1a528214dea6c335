export { NewMeetupScreen as default } from "../../location/meetups/NewMeetupScreen";
