import { lazy, Suspense } from "react";

// Shipped builds drop the branch, and with it every file behind the import.
const Gallery = __DEV__ ? lazy(() => import("../../ui/gallery/Gallery")) : () => null;

export default function GalleryRoute() {
  return (
    <Suspense>
      <Gallery />
    </Suspense>
  );
}
