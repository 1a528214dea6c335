/*
 * Opens sockets with the ws library and passes their events on to the caller's handlers.
 */
import { WebSocket } from "ws";
import type { Sockets } from "./contracts";

export const sockets: Sockets = {
  sendHeaders: true,
  open(url, headers, events) {
    const socket = new WebSocket(url, { headers });
    socket.on("open", () => events.onOpen());
    // ws hands over even text as a Buffer by default.
    socket.on("message", (data) => events.onMessage(String(data)));
    socket.on("error", (error) => events.onError(error));
    socket.on("close", () => events.onClose());
    return socket;
  },
};
