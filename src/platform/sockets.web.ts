/*
 * Opens the browser's own sockets and passes their events on.
 */
import type { Sockets } from "./contracts";

export const sockets: Sockets = {
  sendHeaders: false,
  // A page can't set headers on a socket, so they are dropped here.
  open(url, _headers, events) {
    const socket = new WebSocket(url);
    socket.onopen = () => events.onOpen();
    socket.onmessage = (event) => events.onMessage(event.data);
    socket.onerror = (event) => events.onError(event);
    socket.onclose = () => events.onClose();
    return socket;
  },
};
