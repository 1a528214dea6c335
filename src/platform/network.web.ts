import type { Network } from "./contracts";

export const network: Network = {
  onChange(listener) {
    const tell = () => listener(navigator.onLine);
    window.addEventListener("online", tell);
    window.addEventListener("offline", tell);
    return () => {
      window.removeEventListener("online", tell);
      window.removeEventListener("offline", tell);
    };
  },
};
