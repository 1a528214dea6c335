import { Linking } from "react-native";
import { t } from "../foundation/i18n";
import { OPENS_GEO_LINKS } from "../platform/opensGeoLinks";

/** Encoding one throws. Others have written these words. */
const HALF_EMOJI = /[\ud800-\udfff]/gu;
const WEB_MAP = "https://www.openstreetmap.org/";

/** In the device's maps app, or else on a web map. */
export function openInMaps(lat: number, lng: number, label = t("Shared location")) {
  const place = `${lat},${lng}`;
  const openWebMap = () => Linking.openURL(`${WEB_MAP}?mlat=${lat}&mlon=${lng}#map=16/${lat}/${lng}`);
  const opening = OPENS_GEO_LINKS
    ? Linking.openURL(
        `geo:${place}?q=${place}(${encodeURIComponent(label.replace(HALF_EMOJI, "\ufffd"))})`,
      ).catch(openWebMap)
    : openWebMap();
  opening.catch(() => {}); // nothing on this device can show it
}
