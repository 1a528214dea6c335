/*
 * Turns a photo into a sticker and holds it until the person sends, saves or closes it. The state
 * goes from null to making to made, and back to null on a failure or a close. Temporary files are
 * dropped on the way: the photo once the sticker is made or has failed, the sticker when the sheet
 * closes.
 */
import { useIsFocused } from "expo-router/react-navigation";
import { useState } from "react";
import { errorMessage } from "../../../foundation/errorMessage";
import { t } from "../../../foundation/i18n";
import { pickMomentPhoto } from "../../../media-edit/pickMedia";
import { dropTemp } from "../../../media-pipeline/staging";
import { type MadeSticker, makeSticker } from "../../../stickers/makeSticker";
import { keepSticker } from "../../../stickers/myStickers";
import { toast } from "../../../ui/toast";
import type { ChatControls } from "../../chatControls";
import { sendMySticker } from "./sendStickers";

/** A sticker on its way from a photo. */
export type Making = { status: "making" } | { status: "made"; sticker: MadeSticker };

export function useStickerMaker(controls: ChatControls) {
  const [making, setMaking] = useState<Making | null>(null);
  const isInFront = useIsFocused();

  /** Closed meanwhile, the sheet comes back with the sticker. */
  const makeStickerFromPhoto = () =>
    orTell(async () => {
      const photo = await pickMomentPhoto("library");
      if (!photo) return;
      setMaking({ status: "making" });
      try {
        setMaking({ status: "made", sticker: await makeSticker(photo.uri) });
      } catch (error) {
        // Takes the sheet away before the error goes on to orTell, which shows it.
        setMaking(null);
        throw error;
      } finally {
        dropTemp(photo.uri);
      }
    });
  // While the sticker is still being made there is no file of it to drop, only the sheet to hide.
  const close = () => {
    setMaking(null);
    if (making?.status === "made") dropTemp(making.sticker.uri);
  };
  // The sticker is stored before close drops its temporary file. A failure closes the sheet too,
  // and the error goes on to orTell.
  const keep = (sticker: MadeSticker) => {
    try {
      return keepSticker(sticker);
    } finally {
      close();
    }
  };
  return {
    /** Not above another chat, for which it would seem to be. */
    making: isInFront ? making : null,
    makeStickerFromPhoto,
    close,
    // keep runs first, as an argument: if it throws, nothing is sent.
    send: (sticker: MadeSticker) => void orTell(() => sendMySticker(controls, keep(sticker))),
    save: (sticker: MadeSticker) =>
      void orTell(() => {
        keep(sticker);
        toast(t("Saved to your stickers"), "success");
      }),
  };
}

/**
 * The call stands inside the try and is awaited, so both a plain throw and a rejected promise end
 * in a toast.
 */
async function orTell(work: () => unknown) {
  try {
    await work();
  } catch (error) {
    toast(errorMessage(error), "error");
  }
}
