import type { Network } from "./contracts";

export const network: Network = { onChange: () => () => {} };
