import type { Endpoint } from "./endpoint";

/** The endpoint for a method and path, with the parts of the path that its route names in braces. */
export function createRouter(endpoints: Endpoint[]) {
  const routes = endpoints.map((endpoint) => {
    const [method, path] = endpoint.route.split(" ");
    return { endpoint, method, pattern: path.split("/") };
  });
  return (method: string, path: string) => {
    const parts = path.split("/");
    for (const { endpoint, method: wanted, pattern } of routes) {
      if (wanted !== method || pattern.length !== parts.length) continue;
      const named: Record<string, string> = {};
      const matches = pattern.every((piece, index) => {
        if (!piece.startsWith("{")) return piece === parts[index];
        named[piece.slice(1, -1)] = decoded(parts[index]);
        return parts[index] !== "";
      });
      if (matches) return { endpoint, path: named };
    }
    return null;
  };
}

/** A broken escape stays as it is, and names nothing. */
function decoded(part: string): string {
  try {
    return decodeURIComponent(part);
  } catch {
    return part;
  }
}
