/*
 * Checks the wording of each kind of failure in English and then in Spanish, switching the
 * language between two calls with the same error.
 */
import { afterEach, expect, test } from "vitest";
import { DatabaseError } from "../db/DatabaseError";
import { ApiError } from "./api";
import { errorMessage } from "./errorMessage";
import { setLanguage } from "./i18n";
import { TransportError } from "./transportError";

// The language is shared by the whole module, and each row expects to begin in English.
afterEach(() => setLanguage("en"));

// The `TransportError` row shows that the "rate_limited" code counts only on an `ApiError`. Its
// message has no Spanish entry and so stays as it is.
test.each([
  [
    new ApiError(0, "network", "Could not reach the server"),
    "Could not reach the server. Check your connection.",
    "No se pudo conectar con el servidor. Revisa tu conexión.",
  ],
  [
    new ApiError(429, "rate_limited", "Slow down"),
    "Too many attempts. Please wait a minute.",
    "Demasiados intentos. Espera un minuto.",
  ],
  [
    new ApiError(401, "unauthorized", "Session expired, please sign in again"),
    "Session expired, please sign in again",
    "La sesión caducó, vuelve a iniciar sesión",
  ],
  [
    new DatabaseError("full", "database or disk is full"),
    "Your phone's storage is full",
    "El almacenamiento de tu teléfono está lleno",
  ],
  [new TransportError("rate_limited", "Slow down"), "Slow down", "Slow down"],
  ["a text", "Something went wrong", "Algo salió mal"],
  [undefined, "Something went wrong", "Algo salió mal"],
])("words %o", (error, english, spanish) => {
  expect(errorMessage(error)).toBe(english);
  setLanguage("es");
  expect(errorMessage(error)).toBe(spanish);
});
