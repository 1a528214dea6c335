import type { DatabaseConnection, StatementOutcome, TableListener } from "./databaseContract";
import type { DatabaseAnswer, DatabaseRequest, WorkerNotice } from "./databaseWorker.web";
import { ask, createMailbox, leave, type Mailbox, WorkerSilent } from "./sharedMailbox.web";

const listeners = new Set<TableListener>();
let mailbox: Mailbox | null = null;
let failure: Error | undefined;
let wasFailureThrown = false;

/**
 * Must have ended before the first file is opened. Only one tab can hold the databases: `onOtherTab` is called when
 * another one does, and the wait lasts until that is closed. A failure shows when a file is opened.
 */
export async function startDatabases(onOtherTab: () => void) {
  try {
    const started = await startWorker(onOtherTab);
    mailbox = started;
    window.addEventListener("pagehide", () => leaveLast(started));
    // Brought back from the browser's memory, the page has no worker any more.
    window.addEventListener("pageshow", (event) => event.persisted && window.location.reload());
  } catch (error) {
    failure = error instanceof Error ? error : new Error(String(error));
  }
}

/** Whatever saves something when the page is hidden comes before. A page in sight hears of that only after this event. */
function leaveLast(left: Mailbox) {
  if (document.visibilityState === "hidden") leave(left);
  else document.addEventListener("visibilitychange", () => leave(left), { once: true });
}

export function openConnection(name: string): DatabaseConnection {
  // The worker can't start again under a page that waits for it, so trying again means loading the page anew.
  if (failure && wasFailureThrown) window.location.reload();
  request({ do: "open", file: name });
  return {
    run: (sql: string, params: readonly unknown[], rows: "lists" | "named") =>
      request({ do: "run", file: name, sql, params, rows }).outcome as StatementOutcome<never>,
    exec: (sql) => void request({ do: "exec", file: name, sql }),
    close: () => void request({ do: "close", file: name }),
    get lost() {
      return failure;
    },
  };
}

export function deleteDatabaseFiles(name: string) {
  try {
    request({ do: "delete", file: name });
  } catch {
    // As on the phone: what can't be deleted stays.
  }
}

/** A page's files fail for no other reason. */
export const isStorageFull = () => true;

export function onTableChange(listener: TableListener) {
  listeners.add(listener);
}

function startWorker(onOtherTab: () => void) {
  return new Promise<Mailbox>((resolve, reject) => {
    const created = createMailbox();
    const worker = new Worker(new URL("./databaseWorker", window.location.href));
    worker.onmessage = ({ data: notice }: MessageEvent<WorkerNotice>) => {
      if (notice.state === "waiting") onOtherTab();
      else if (notice.state === "ready") resolve(created);
      else reject(Object.assign(new Error(notice.message), { name: notice.name }));
    };
    worker.onerror = (event) => reject(new Error(event.message || "The local database could not start"));
    worker.postMessage(created);
  });
}

function request(question: DatabaseRequest): DatabaseAnswer {
  if (!failure && !mailbox) failure = new Error("The local database was not started");
  if (failure || !mailbox) {
    wasFailureThrown = true;
    throw failure;
  }
  try {
    const answer = ask(mailbox, question) as DatabaseAnswer;
    for (const table of answer.changedTables) for (const listener of listeners) listener(table);
    return answer;
  } catch (error) {
    if (error instanceof WorkerSilent) {
      failure = error;
      wasFailureThrown = true;
    }
    throw error;
  }
}
