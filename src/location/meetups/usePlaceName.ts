import { useEffect, useState } from "react";
import { location } from "../../platform/location";
import type { Place } from "../map/mapGeometry";
import { placeName } from "./meetupForm";

const PAUSE_MS = 500;

/** What the place under the flag is called, until the person types a name of their own. */
export function usePlaceName(center: Place | null, typed: string | null): string {
  const [found, setFound] = useState<{ center: Place; name: string } | null>(null);
  const isTyped = typed !== null;
  useEffect(() => {
    if (!center || isTyped) return;
    let isCurrent = true;
    const timer = setTimeout(async () => {
      try {
        const [address] = await location.addressesAt(center);
        if (isCurrent) setFound({ center, name: placeName(address) });
      } catch {
        // Without a name the place still has its flag.
      }
    }, PAUSE_MS);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [center, isTyped]);
  // A name that was found for another place would send people there.
  return typed ?? (found && found.center === center ? found.name : "");
}
