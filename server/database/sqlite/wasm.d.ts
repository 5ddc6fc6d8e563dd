// The build copies such a file beside the scripts and gives its address.

declare module '*.wasm' {
  const address: string
  export default address
}
