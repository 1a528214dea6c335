/** The bundler's word for fetching a part of the app without running it. */
declare function __prefetchImport(path: string): void;
