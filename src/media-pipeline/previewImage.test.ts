import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, expect, test } from "vitest";
import { fileStore } from "../platform/fileStore";
import { stagePreviewImage } from "./previewImage";

let server: Server;
let headers: NodeJS.Dict<string | string[]> = {};

beforeAll(async () => {
  server = createServer((request, answer) => {
    headers = request.headers;
    const sendMore = () => {
      while (answer.write(Buffer.alloc(65_536)));
    };
    if (request.url !== "/endless.jpg") {
      answer.end("<html>no picture</html>");
      return;
    }
    answer.on("drain", sendMore);
    sendMore();
  });
  await new Promise<void>((ready) => server.listen(0, "127.0.0.1", ready));
});

afterAll(() => {
  server.closeAllConnections();
  server.close();
});

test.each(["endless.jpg", "page.html"])("gives up %s and leaves no file behind", async (name) => {
  const { port } = server.address() as AddressInfo;
  expect(await stagePreviewImage(`http://127.0.0.1:${port}/${name}`)).toBeNull();
  expect(headers.authorization).toBeUndefined();
  expect([...fileStore.list("cache"), ...fileStore.list("documents")]).toEqual([]);
});
