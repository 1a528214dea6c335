import type { ApiErrorBody } from "../model/account";
import { readJson } from "../model/json";
import { t } from "./i18n";
import { apiUrl, isApiUrlKnown, loadApiUrl } from "./serverAddress";

export interface RequestOptions {
  method?: string;
  body?: unknown;
  /** Null sends none; absent takes the one of the signed-in user. */
  token?: string | null;
  /** Absent is that of the account in use. */
  server?: string;
  signal?: AbortSignal;
  /** Until the whole answer is here. */
  timeLimitMs?: number;
}

/** Much waits for its request to end, and a network that fades away in the middle of one tells nobody. */
const TIME_LIMIT_MS = 20_000;

export class ApiError extends Error {
  override readonly name = "ApiError";

  constructor(
    /** 0 when no answer came. */
    readonly status: number,
    /** The service's error code, or "network". */
    readonly code: string,
    message: string,
    readonly details?: unknown,
  ) {
    super(message);
  }

  /** The service refuses the token. Only by its own word: a network's login page says 401, too. */
  get isAuthError(): boolean {
    return this.status === 401 && this.code === "unauthorized";
  }
}

let apiToken: string | null = null;

export function getApiToken(): string | null {
  return apiToken;
}

export function setApiToken(token: string | null) {
  apiToken = token;
}

/** `path` starts after "/v1", its query already encoded. The answer is the service's JSON, unchecked. */
export async function apiFetch<Answer = void>(path: string, options: RequestOptions = {}): Promise<Answer> {
  const { method = "GET", body, timeLimitMs = TIME_LIMIT_MS } = options;
  const token = options.token === undefined ? apiToken : options.token;
  const headers: Record<string, string> = { accept: "application/json" };
  if (body !== undefined) headers["content-type"] = "application/json";
  if (token) headers.authorization = `Bearer ${token}`;
  if (!options.server && !isApiUrlKnown()) await loadApiUrl();

  const limit = AbortSignal.timeout(timeLimitMs);
  const signal = options.signal ? AbortSignal.any([options.signal, limit]) : limit;
  let response: Response;
  let text: string;
  try {
    const address = `${options.server ?? apiUrl()}/v1${path}`;
    response = await fetch(address, { method, headers, body: JSON.stringify(body), signal });
    text = response.status === 204 ? "" : await response.text();
  } catch (cause) {
    throw new ApiError(0, "network", "Could not reach the server", cause);
  }
  const answer = parse(text);
  if (response.ok) return answer as Answer;
  throw refusal(response.status, answer);
}

function refusal(status: number, answer: unknown): ApiError {
  const error = (answer as Partial<ApiErrorBody> | null | undefined)?.error;
  const message = error?.message ?? t("Request failed ({status})", { status });
  return new ApiError(status, error?.code ?? "internal", message, error?.details);
}

/** Proxies and captive portals answer with pages. */
function parse(text: string): unknown {
  try {
    return readJson(text);
  } catch {
    return undefined;
  }
}
