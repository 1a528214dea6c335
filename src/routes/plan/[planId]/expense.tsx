export { ExpenseScreen as default } from "../../../plans/ExpenseScreen";
