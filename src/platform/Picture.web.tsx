import { Image } from "expo-image";
import type { PictureProps } from "./contracts";

/** By the browser's own means: the library's view takes several times as long, which is felt while photos scroll by. */
export function Picture({ source, recyclingKey, fit = "cover", size }: PictureProps) {
  const { uri, headers } = source;
  const style = size ?? FILL;
  // The library fetches what the service gives to this account alone.
  if (headers) return <Image source={source} recyclingKey={recyclingKey} contentFit={fit} style={style} />;
  return (
    <img
      key={recyclingKey}
      src={uri}
      alt=""
      decoding="async"
      draggable={false}
      style={{ ...style, objectFit: fit }}
    />
  );
}

const FILL = { height: "100%", width: "100%" } as const;
