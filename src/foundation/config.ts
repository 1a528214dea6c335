import { expo } from "../../app.json";

/**
 * Never one from 1.0 to 1.4: the service takes those for apps that cannot open sealed reactions, moments and
 * positions, and everybody would send them in the clear.
 */
export const APP_VERSION = expo.version;
export const LINK_SCHEME = expo.scheme;

/** Where the service lives, and what every link that the app writes or opens begins with. Android's filters name it too. */
export const WEB_ORIGIN = expo.extra.webOrigin;

/** Where maps get their streets from. Without it they show the outline of the world. */
export const MAP_STYLE_SERVICE = expo.extra.mapStyleService;
