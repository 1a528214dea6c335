import "expo"; // without it, import() fails in the development server
import { startPage } from "./src/foundation/startPage.web";

startPage();
