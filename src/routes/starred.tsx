export { StarredScreen as default } from "../search/StarredScreen";
