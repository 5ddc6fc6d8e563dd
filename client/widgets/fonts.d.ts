// The build copies fonts beside the scripts. Importing one gives its address.

declare module '*.woff2' {
  const address: string
  export default address
}
