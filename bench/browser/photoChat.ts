/*
 * Draws sample photos and sends them into a chat from a device that needs no browser. Drawing
 * needs a canvas, so it runs in the page and hands back strings, while sealing, uploading and
 * sending run in Node. What the first gives can go straight into the second, which starts over
 * when more are to be sent than were drawn.
 */
import type { Page } from "playwright-core";
import type { Device } from "../../service/testing/people";
import { toB64 } from "../../src/crypto/primitives";
import { newFileSeal, sealChunk } from "../../src/media-pipeline/sealedFile";
import { uuidv7 } from "../../src/model/ids";

export const PHOTO = { width: 512, height: 384 };

/** Small JPEGs as photos have them, no two alike. As "data:" addresses. */
export function drawPhotos(page: Page, count: number): Promise<string[]> {
  return page.evaluate(
    ({ width, height, count }) => {
      const canvas = document.createElement("canvas");
      Object.assign(canvas, { width, height });
      const context = canvas.getContext("2d")!;
      return Array.from({ length: count }, (_, photo) => {
        for (let spot = 0; spot < 300; spot++) {
          // Hue and place depend on `photo`: spot 2 has hue 22 in photo 0 and 59 in photo 1.
          context.fillStyle = `hsl(${(photo * 37 + spot * 11) % 360} 60% ${20 + ((spot * 7) % 60)}%)`;
          context.beginPath();
          // 7 is more than a full turn in radians, so the circle closes.
          context.arc((spot * 97 * (photo + 3)) % width, (spot * 61 * (photo + 5)) % height, 40, 0, 7);
          context.fill();
        }
        return canvas.toDataURL("image/jpeg", 0.85);
      });
    },
    { ...PHOTO, count },
  );
}

/** Sends each as a sealed photo in a message of its own, with its number under the last one. */
export async function sendPhotos(friend: Device, conversationId: string, photos: string[], count: number) {
  for (let number = 1; number <= count; number++) {
    // Of 3 photos, number 3 takes `photos[0]`. An empty list would throw here.
    const bytes = Buffer.from(photos[number % photos.length].split(",")[1], "base64");
    const seal = newFileSeal();
    const answer = await friend.fetch("/media", {
      method: "POST",
      headers: { "x-purpose": "attachment", "content-type": "application/octet-stream" },
      body: Buffer.from(sealChunk(seal, 0, true, bytes)),
    });
    const { id: blobId } = await answer.json();
    const [key, nonce] = [toB64(seal.key), toB64(seal.prefix)];
    // `size` counts the plain bytes, not the sealed ones uploaded.
    const file = { blobId, mime: "image/jpeg", size: bytes.length, ...PHOTO, key, nonce };
    friend.request({
      type: "message.send",
      id: uuidv7(),
      conversationId,
      kind: "image",
      content: {
        type: "image",
        attachments: [file],
        ...(number === count && { caption: `Photo ${number}` }),
      },
      clientTs: new Date().toISOString(),
    });
  }
}
