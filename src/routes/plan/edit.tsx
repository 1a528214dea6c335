export { EditPlanScreen as default } from "../../plans/EditPlanScreen";
