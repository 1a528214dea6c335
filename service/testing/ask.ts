import { notFound } from "../failure";
import { findEndpoint, type Service } from "../Service";

type Request = { token?: string; body?: unknown; headers?: Record<string, string> };

/** A REST request without HTTP, for simulated worlds: answers at once, and throws the `Failure`. */
export function ask<Answer>(service: Service, route: string, { token, body, headers = {} }: Request = {}) {
  const [method, address] = route.split(" ");
  const { pathname, searchParams } = new URL(address, "http://service");
  const found = findEndpoint(method, pathname);
  if (!found) throw notFound();
  const question = { path: found.path, query: Object.fromEntries(searchParams), headers, body };
  return service.answer(found.endpoint, token, question) as Answer;
}
