// Runs in an empty page: the floor for scrolling through photos. The app's list with nothing in it but the pictures.
import { LegendList } from "@legendapp/list/react";
import { createRoot } from "react-dom/client";

const PHOTO = { height: 180, margin: 12, width: 240 };

/** In a row each by itself, as in a chat, or several side by side. */
export async function show(files, count, { columns = 1, look = PHOTO } = {}) {
  const blobs = await Promise.all(files.map(async (file) => (await fetch(file)).blob()));
  const pictures = Array.from({ length: count }, (_, index) =>
    URL.createObjectURL(blobs[index % blobs.length].slice()),
  );
  const rows = Array.from({ length: Math.ceil(count / columns) }, (_, row) =>
    pictures.slice(row * columns, (row + 1) * columns),
  );
  createRoot(document.body).render(
    <div style={{ display: "flex", height: "100vh" }}>
      <LegendList
        data={rows}
        keyExtractor={([first]) => first}
        renderItem={({ item }) => (
          <div style={{ display: "flex" }}>
            {item.map((picture) => (
              <img key={picture} alt="" src={picture} style={{ display: "block", ...look }} />
            ))}
          </div>
        )}
        estimatedItemSize={look.height + 2 * look.margin}
        recycleItems
        style={{ flex: 1 }}
      />
    </div>,
  );
}
