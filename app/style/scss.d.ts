// Importing a sheet in this way gives its compiled rules as a text.

declare module '*.scss?inline' {
  const css: string
  export default css
}
