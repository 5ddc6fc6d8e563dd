// The animations that designers give to elements, and the form in which they are played.

/** Styles by their names in the style object, each with "style_" in front; other names are the element's properties. */
export type StateMap = Readonly<Record<string, unknown>>

export interface Segment {
  readonly from: StateMap
  readonly to: StateMap
  /** In milliseconds. */
  readonly duration?: number
  readonly delay?: number
  readonly easing?: string
}

/** Segments that are played one after the other. */
export interface SegmentAnimation {
  readonly id?: string | undefined
  readonly segments?: readonly Segment[]
  /** How often all of them are played. */
  readonly repetitions?: number
  readonly startingState?: StateMap | undefined
  readonly finalState?: StateMap | undefined
  /** Puts the element back to where it began. */
  readonly autoreset?: boolean
}

export const TRIGGERS = [
  'hover',
  'active',
  'click',
  'dblclick',
  'change',
  'scroll',
  'enter',
  'exit',
  'remove',
  'swipe',
  'load',
] as const
export type AnimationTrigger = (typeof TRIGGERS)[number]

export interface AnimationDefinition {
  readonly id?: string
  readonly trigger: AnimationTrigger
  readonly type: string
  /** Id of the element to animate. The element that has the animation moves without one, or with "this". */
  readonly target?: string
  readonly from?: number | string
  readonly to?: number | string
  readonly duration?: number
  readonly delay?: number
  readonly easing?: string
  /** An "enter" that is played backwards when the element hides. */
  readonly autoreverse?: boolean
  /** Clears afterwards what the animation has changed. */
  readonly restore?: boolean
  /** The element slides over this length, instead of coming in from outside its parent. */
  readonly movelength?: string
  readonly startPosition?: string
  readonly expanddirection?: 'horizontal' | 'vertical'
  readonly axis?: 'x' | 'y' | 'xy'
  readonly rotation?: 'horizontal' | 'vertical'
  readonly origin?: string
  readonly property?: string
  readonly segments?: readonly Segment[]
  readonly addclasses?: string
  readonly removeclasses?: string
  readonly color?: string
  readonly radius?: number | string
  readonly posX?: number | string
  readonly posY?: number | string
}
