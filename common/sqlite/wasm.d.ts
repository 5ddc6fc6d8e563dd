// The build copies such files beside the scripts. Importing one gives its address.

declare module '*.wasm' {
  const address: string
  export default address
}
