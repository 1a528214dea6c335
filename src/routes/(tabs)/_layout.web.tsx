export { BrowserTabsLayout as default } from "../../shell/BrowserTabsLayout";
