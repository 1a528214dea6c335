import { startUp } from "./src/foundation/startup";

startUp();
