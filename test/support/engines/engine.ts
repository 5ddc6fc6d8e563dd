// What tests do with a page in any browser.

export interface EnginePage {
  go(address: string): Promise<unknown>
  /** Runs the function in the page. It knows nothing but its input. */
  run<Result>(work: () => Result): Promise<Awaited<Result>>
  run<Input, Result>(work: (input: Input) => Result, input: Input): Promise<Awaited<Result>>
  tap(x: number, y: number): Promise<void>
  /** Into the field that has the focus. */
  type(text: string): Promise<void>
  /** As a PNG file. */
  picture(): Promise<Buffer>
  close(): Promise<void>
}

export interface Screen {
  readonly width: number
  readonly height: number
  /** Otherwise it is a computer without touch. */
  readonly isPhone?: boolean
}

/** The text of a call that gives the function its input in another program. */
export function callText(work: (input: never) => unknown, input: unknown): string {
  return `(${work.toString()})(${JSON.stringify(input) ?? ''})`
}

/** In the words that the drivers of browsers have in common. */
export function tapActions(pointerType: 'mouse' | 'touch', x: number, y: number): object[] {
  const actions = [
    { type: 'pointerMove', duration: 0, x: Math.round(x), y: Math.round(y) },
    { type: 'pointerDown', button: 0 },
    { type: 'pause', duration: 50 },
    { type: 'pointerUp', button: 0 },
  ]
  return [{ type: 'pointer', id: 'finger', parameters: { pointerType }, actions }]
}

export function typeActions(text: string): object[] {
  const actions = Array.from(text, (value) => [
    { type: 'keyDown', value },
    { type: 'keyUp', value },
  ])
  return [{ type: 'key', id: 'keys', actions: actions.flat() }]
}
