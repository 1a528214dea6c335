import type { Sockets } from "./contracts";

// The types are those of a page's sockets, which take no headers.
const PhoneSocket = WebSocket as unknown as new (
  url: string,
  protocols: undefined,
  options: { headers: Record<string, string> },
) => WebSocket;

export const sockets: Sockets = {
  sendHeaders: true,
  open(url, headers, events) {
    const socket = new PhoneSocket(url, undefined, { headers });
    socket.onopen = () => events.onOpen();
    socket.onmessage = (event) => events.onMessage(event.data);
    socket.onerror = (event) => events.onError(event);
    socket.onclose = () => events.onClose();
    return socket;
  },
};
