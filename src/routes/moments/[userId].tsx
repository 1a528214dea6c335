export { MomentViewer as default } from "../../moments/MomentViewer";
