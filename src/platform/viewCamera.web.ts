import type { ViewCamera } from "./fileContracts";
import { hold } from "./fileStore.web";

export const viewCamera: ViewCamera = {
  pixelsPerPoint: 1,
  async take(view) {
    const element = view as HTMLElement;
    const { default: html2canvas } = await import("html2canvas-pro");
    const canvas = await html2canvas(element, {
      scale: 1,
      backgroundColor: null,
      logging: false,
      // It copies the page first, and a long chat may lie below.
      ignoreElements: (other) => !element.contains(other) && !other.contains(element) && !isStyle(other),
    });
    return new Promise((resolve, reject) => {
      canvas.toBlob(
        (jpeg) => (jpeg ? resolve(hold(jpeg)) : reject(new Error("The picture is too large"))),
        "image/jpeg",
        0.9,
      );
    });
  },
};

function isStyle(element: Element) {
  return element.closest("head") !== null || element.matches("style, link");
}
