import { errorMessage } from "../../foundation/errorMessage";
import { tell } from "../../ui/ask";
import { useAuthStore } from "../authStore";

/** On this device, once the user is sure of it. */
export async function signOutHere() {
  try {
    await useAuthStore.getState().logout();
  } catch (error) {
    void tell(errorMessage(error)); // still signed in
  }
}
