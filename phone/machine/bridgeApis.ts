import { globSync } from "node:fs";
import type { NativeApi, NativeFunction, Parameter } from "./NativeApi";
import { readMended } from "./readMended";

/** Modules of the old kind by name: their own code marks the functions that the script may call. */
export function readBridgeApis(): Map<string, NativeApi> {
  const files = globSync("node_modules/{*,@*/*}/android/src/main/java/**/*Module.{java,kt}");
  const apis = new Map<string, NativeApi>();
  for (const file of files) {
    const source = readMended(file);
    const name = nameIn(source);
    const all = file.endsWith(".kt") ? inKotlin(source) : inJava(source);
    const functions = new Map(all);
    if (functions.size < all.length)
      throw new Error(`React Native refuses ${name}: two functions of one name`);
    if (name && functions.size > 0) {
      apis.set(name, { functions, properties: new Set(), classes: new Map(), views: new Map() });
    }
  }
  return apis;
}

/** `return "WebRTCModule";`, or the name of a constant. */
function nameIn(source: string): string | undefined {
  const [, text, constant] = /\bgetName\(\)[^"}]*?\breturn (?:"(\w+)"|(\w+))/.exec(source) ?? [];
  return text ?? new RegExp(`\\b${constant} = "(\\w+)"`).exec(source)?.[1];
}

function inJava(source: string) {
  return Array.from(
    source.matchAll(/@ReactMethod(?:\([^)]*\))?\s+public \w+ (\w+)\(([^)]*)\)/g),
    ([, name, list]) => functionFrom(name, types(list, /(\w+)\s+\w+\s*(?:,|$)/g)),
  );
}

function inKotlin(source: string) {
  return Array.from(source.matchAll(/@ReactMethod(?:\([^)]*\))?\s+fun (\w+)\(([^)]*)\)/g), ([, name, list]) =>
    functionFrom(name, types(list, /:\s*(\w+\??)/g)),
  );
}

function types(list: string, pattern: RegExp): string[] {
  return Array.from(list.matchAll(pattern), ([, type]) => type);
}

function functionFrom(name: string, all: string[]): [string, NativeFunction] {
  const isAsync = all.includes("Promise");
  const parameters = all.filter((type) => type !== "Promise").map(parameterOf);
  return [name, { parameters, isAsync }];
}

function parameterOf(type: string): Parameter {
  const kind = KINDS[type.replace("?", "")] ?? "anything";
  // Null breaks only what isn't an object there.
  return { kind, isOptional: !["boolean", "int", "double", "Boolean", "Int", "Double"].includes(type) };
}

const KINDS: Record<string, Parameter["kind"]> = {
  ...{ String: "text", ReadableMap: "object", ReadableArray: "list", Callback: "function" },
  ...{ boolean: "boolean", Boolean: "boolean" },
  ...{ int: "number", Int: "number", Integer: "number", double: "number", Double: "number" },
};
