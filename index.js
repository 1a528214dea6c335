import { startUp } from "./src/shell/startup/startup";

startUp();
