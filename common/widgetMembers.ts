// Events, methods and richer properties in the rows of the widget table. Their types are all that counts: designs and
// screens get them.

declare const types: unique symbol

/** An event, by the content that it brings. */
export interface Told<Content = unknown> {
  readonly [types]?: Content
}

/** A method that the application side calls on the widget. */
export interface Call<Parameters extends unknown[] = unknown[], Answer = unknown> {
  readonly answers: boolean
  readonly [types]?: [parameters: Parameters, answer: Answer]
}

/** A property whose value the widget's class in the renderer reads. */
export interface Given<Value = unknown> {
  readonly own: 'any'
  readonly [types]?: Value
}

/** A property that all widgets of a set have, and that the set's own code shows. */
export interface Common<Value = unknown> {
  readonly common: true
  readonly [types]?: Value
}

export const told = <Content = undefined>(): Told<Content> => ({})
export const does = <Parameters extends unknown[] = []>(): Call<Parameters, void> => ({ answers: false })
export const answers = <Answer, Parameters extends unknown[] = []>(): Call<Parameters, Answer> => ({
  answers: true,
})
export const given = <Value>(): Given<Value> => ({ own: 'any' })
export const inCommon = <Value>(): Common<Value> => ({ common: true })

/** The settings of a published component that can be sent: all but its functions. */
export type Plain<Settings> = {
  [
    Name in keyof Settings as NonNullable<Settings[Name]> extends (...given: never[]) => unknown
      ? never
      : Name
  ]?: Settings[Name]
}
