export { ChatPlansScreen as default } from "../../../plans/ChatPlansScreen";
