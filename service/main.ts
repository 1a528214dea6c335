/*
 * Starts the service from environment variables, prints how to reach it and closes it on a signal.
 * Without a host it is set up for playing on this computer, with a fixed invite code; with one,
 * each start makes a new code. A failed start ends the process with status 1.
 */
import { networkInterfaces } from "node:os";
import { formatInviteCode } from "../src/model/inviteCode";
import { addInvite, PLAY_CODE } from "./accounts/invites";
import { createService } from "./createService";

const { ROOM_URL, ROOM_KEY, ROOM_SECRET } = process.env;
const { PORT = "4800", DATA_DIR = "service-data", HOST, TOLVEX_TEST, PAGES } = process.env;
const isTest = TOLVEX_TEST === "1";
// The test controls let anybody do anything.
const host = isTest ? undefined : HOST;

try {
  const running = await createService({
    port: Number(PORT),
    host,
    dataDir: DATA_DIR,
    test: isTest,
    pages: PAGES,
    room: ROOM_URL ? { url: ROOM_URL, key: ROOM_KEY ?? "", secret: ROOM_SECRET ?? "" } : undefined,
    allowsPlaying: !host,
  });
  // `addInvite` writes to the store, hence the `change` around it.
  const code = host
    ? running.service.change((change) => addInvite(change, null, null)).code
    : formatInviteCode(PLAY_CODE);
  console.log(welcome(code));

  let isStopping = false;
  const stop = async () => {
    // Ctrl-C arrives twice: from the terminal and from `npm start`.
    if (isStopping) return;
    // Set before the wait, so that a second signal finds it and doesn't close the service again.
    isStopping = true;
    await running.close();
    process.exit(0);
  };
  process.on("SIGINT", stop);
  process.on("SIGTERM", stop);
} catch (error) {
  const { code, message } = error as NodeJS.ErrnoException;
  // Not every error for a full disk carries the system's code, so the message is searched too.
  const isFull = code === "ENOSPC" || /disk is full/.test(message);
  if (code === "EADDRINUSE") console.error(`Port ${PORT} is taken. Choose another: PORT=4801 npm start`);
  else console.error(isFull ? "The disk is full." : message);
  process.exit(1);
}

function welcome(code: string) {
  if (host) {
    const addresses = Object.values(networkInterfaces()).flatMap((list) => list ?? []);
    // The first IPv4 address that other devices can use, since `HOST` may be one that only says
    // where to listen.
    const own = addresses.find(({ family, internal }) => family === "IPv4" && !internal)?.address ?? host;
    return `
  Tolvex runs on http://${own}:${PORT}
  Invite code (works once): ${code}

  This address is for the phone app. Browsers need one that begins with https://.
`;
  }
  return `
  Tolvex runs on http://localhost:${PORT}
  Invite code: ${code}

  Two people in one browser: open http://ana.localhost:${PORT} and http://ben.localhost:${PORT}.
  Each address is a phone of its own. Register both with the invite code.

  Ctrl-C ends it.
`;
}
