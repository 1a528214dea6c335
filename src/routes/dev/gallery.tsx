import { lazy, Suspense } from "react";
import { NotFound } from "../../shell/NotFound";

// Shipped builds drop the branch, and with it every file behind the import.
const Gallery = __DEV__ ? lazy(() => import("../../ui/gallery/Gallery")) : NotFound;

export default function GalleryRoute() {
  return (
    <Suspense>
      <Gallery />
    </Suspense>
  );
}
