import { useEffect, useRef } from "react";
import type { BlurredPictureProps } from "./contracts";

const WIDTH = 40;

/** A tiny copy, stretched: the browser's own blur would be worked out anew for each frame in which it moves. */
export function BlurredPicture({ source: { uri } }: BlurredPictureProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    const drawing = new AbortController();
    draw(uri, canvas.current, drawing.signal).catch(() => {}); // then it stays dark behind the picture
    return () => drawing.abort();
  }, [uri]);
  return <canvas ref={canvas} width={0} height={0} aria-hidden style={FILL} />;
}

async function draw(uri: string, canvas: HTMLCanvasElement | null, signal: AbortSignal) {
  const file = await (await fetch(uri, { signal })).blob();
  // Made small beside the page's own work.
  const small = await createImageBitmap(file, { resizeWidth: WIDTH, resizeQuality: "medium" });
  if (!canvas || signal.aborted) return;
  canvas.width = small.width;
  canvas.height = small.height;
  const context = canvas.getContext("2d");
  if (context) context.filter = "blur(2px)";
  context?.drawImage(small, -2, -2, small.width + 4, small.height + 4);
  small.close();
}

const FILL = { height: "100%", objectFit: "cover", position: "absolute", width: "100%" } as const;
