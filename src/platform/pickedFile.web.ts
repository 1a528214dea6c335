import { hold } from "./fileStore.web";

/** Known with its address, a picked file need not be read once more to be sent. */
export function adopt({ uri, file }: { uri: string; file?: File }) {
  if (file) hold(file, uri);
}
