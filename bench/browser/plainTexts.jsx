// Runs in an empty page: the floor for scrolling. The app's list with nothing in it but lines of text.
import { LegendList } from "@legendapp/list/react";
import { createRoot } from "react-dom/client";

const LINES = Array.from({ length: 1000 }, (_, index) => `Line ${index + 1}`);

createRoot(document.body).render(
  <div style={{ display: "flex", height: "100vh" }}>
    <LegendList
      data={LINES}
      keyExtractor={(line) => line}
      renderItem={({ item }) => <div style={{ height: 73 }}>{item}</div>}
      estimatedItemSize={73}
      recycleItems
      style={{ flex: 1 }}
    />
  </div>,
);
