/** The bundler gives the address from which the file is fetched. */
declare module "*.wasm" {
  const address: string;
  export default address;
}
