// Runs in an empty page: the floor for scrolling through photos. The app's list with nothing in it but the pictures.
import { LegendList } from "@legendapp/list/react";
import { createRoot } from "react-dom/client";

/** `files` are JPEGs; each row has one by itself, as in a chat. */
export async function show(files, count) {
  const blobs = await Promise.all(files.map(async (file) => (await fetch(file)).blob()));
  const rows = Array.from({ length: count }, (_, index) =>
    URL.createObjectURL(blobs[index % blobs.length].slice()),
  );
  createRoot(document.body).render(
    <div style={{ display: "flex", height: "100vh" }}>
      <LegendList
        data={rows}
        keyExtractor={(row) => row}
        renderItem={({ item }) => (
          <img
            key={item}
            alt=""
            src={item}
            style={{ display: "block", height: 180, margin: 12, width: 240 }}
          />
        )}
        estimatedItemSize={204}
        recycleItems
        style={{ flex: 1 }}
      />
    </div>,
  );
}
