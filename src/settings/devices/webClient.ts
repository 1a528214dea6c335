import { apiUrl } from "../../foundation/serverAddress";

/** Where a computer opens the app, as people type it: at their own server, which alone knows the code it shows. */
export function webClient(): string {
  return `${apiUrl().replace(/^https?:\/\//i, "")}/web`;
}
