// A sheet as the text of its compiled rules.

declare module '*.scss?inline' {
  const css: string
  export default css
}
