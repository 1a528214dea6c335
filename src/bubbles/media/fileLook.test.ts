/*
 * Checks that a known extension outweighs the type, that types match in any case, and that a
 * missing or long extension reads FILE.
 */
import { expect, test } from "vitest";
import { fileLook } from "./fileLook";

test.each([
  ["Budget.XLSX", "application/octet-stream", "grid", "XLSX"],
  ["photo.jpeg", "image/jpeg", "image", "JPEG"],
  ["notes.markdown", "Text/Markdown", "document", "FILE"],
  ["song.csv", "audio/mpeg", "grid", "CSV"],
  ["data", "text/csv", "grid", "FILE"],
  ["route", "application/gpx+xml", "document", "FILE"],
])("%s of type %s looks like %s and reads %s", (name, mime, icon, label) => {
  expect(fileLook(name, mime)).toMatchObject({ icon, label });
});
