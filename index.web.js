import "expo"; // without it, import() fails in the development server
import { startPage } from "./src/shell/startup/startPage.web";

startPage();
