// A walk through the app as somebody has made it by hand. It names things as people do: by what they read on them, and by the
// place in the design.

export interface Walk {
  /** What the walk is for. */
  description: string
  steps: readonly Step[]
}

export interface Thing {
  /** Design id of the element around it, or "popup". */
  place: string
  /** Its tag. */
  kind: string
  /** What people read on it, without digits: prices, hours and dates differ each time. */
  text: string
  /** Where several look the same: what people read first in the row around it. */
  row?: string
  /** Its place among all that still look the same. */
  index?: number
}

/** Its place, in thousandths of the width and height of what is dragged, and the milliseconds since the press. */
export type DragPoint = readonly [x: number, y: number, time: number]

export type Step =
  | { do: 'tap'; on: Thing }
  /** Without a text it is a password, which no file holds. */
  | { do: 'type'; on: Thing; text?: string }
  | { do: 'enter'; on: Thing }
  | { do: 'drag'; on: Thing; path: readonly DragPoint[] }
  /** A property must still have this value. */
  | { do: 'check'; on: Thing; property: string; value: unknown }
  /** The name of the screen, or what a popup says. */
  | { do: 'see'; text: string }

/** Where a replay is, or has ended. */
export interface Progress {
  /** Steps that are done. */
  done: number
  /** Why the walk can't go on. */
  failure?: string
  /** What has failed in the app meanwhile. */
  errors?: string[]
}

/** How people call the step. */
export function describeStep(step: Step): string {
  switch (step.do) {
    case 'tap':
      return `tap ${nameOf(step.on)}`
    case 'type':
      return `type ${step.text === undefined ? 'the password' : `“${step.text}”`} into ${nameOf(step.on)}`
    case 'enter':
      return `press Enter in ${nameOf(step.on)}`
    case 'drag':
      return `drag ${nameOf(step.on)}`
    case 'check':
      return `check ${step.property} of ${nameOf(step.on)}`
    case 'see':
      return `see “${step.text}”`
  }
}

export function nameOf({ text, kind, row, place }: Thing): string {
  return `${text ? `“${text}”` : `the ${kind}`}${row ? ` of “${row}”` : ''} (${place})`
}
