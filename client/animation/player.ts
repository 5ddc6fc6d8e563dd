// Plays an animation on an element, segment by segment, forwards or backwards.

import type { Element } from '../element/element'
import { knownEasing, move } from '../browser/motion'
import type { Styles } from '../browser/motion'
import type { Segment, SegmentAnimation, StateMap } from '../../common/animations'

const DURATION = 250
const STYLE = 'style_'

export class AnimationPlayer {
  /** The index of the running segment; -1 while none runs. */
  private index = -1
  private runsLeft = 1
  private isReversed = false
  private motion: Animation | undefined
  /** These keep their values for a segment that has none of its own. */
  private delay = 0
  private easing = 'ease'

  constructor(
    private readonly element: Element,
    private readonly animation: SegmentAnimation,
    /** Called at the end. The application side isn't told then. */
    private readonly onEnd?: () => void,
  ) {}

  get isPlaying(): boolean {
    return this.index >= 0
  }

  play(isReversed = false): void {
    const { segments, repetitions = 1, startingState } = this.animation
    if (this.index >= 0 || !segments?.length) return
    this.isReversed = isReversed
    this.runsLeft = Math.max(1, repetitions)
    this.index = this.firstIndex()
    if (startingState) this.setState(startingState)
    this.startSegment()
  }

  /** Jumps to the end of the whole animation. */
  stop(): void {
    if (this.index < 0) return
    this.forgetMotion()
    this.endSegment()
    if (this.index < 0) return
    this.element.onEndAnimation(this.index, false, true, this.animation.id)
    this.index = -1
  }

  /** Jumps to where all of it would have ended. */
  finish(): void {
    if (this.index < 0) return
    this.forgetMotion()
    this.setState(this.ends(this.segments()[this.lastIndex()]!).to)
    this.complete()
  }

  /** Puts the element back to where the animation begins. */
  reset(): void {
    this.stop()
    // Where several segments change one property, the first one counts.
    for (const { from } of this.segments().toReversed()) this.setState(from)
  }

  pause(): void {
    this.motion?.pause()
  }

  resume(): void {
    this.motion?.play()
  }

  private startSegment(): void {
    const segment = this.segments()[this.index]!
    const { duration = DURATION, delay = 0, easing = '' } = segment
    if (delay > 0) this.delay = delay
    this.easing = knownEasing(easing) ?? this.easing
    const { from, to } = this.ends(segment)
    const start = stylesOf(from)
    const end = { ...start, ...stylesOf(to) }
    const moved = Object.fromEntries(Object.keys(start).map((name) => [name, end[name]!]))
    const node = this.element.getRootObject()
    // Styles that the start doesn't name have no transition.
    Object.assign(node.style, end)
    const motion = move(node, [start, moved], { duration, delay: this.delay, easing: this.easing }, () => {
      if (this.motion !== motion) return
      this.endSegment()
      if (this.index >= 0) this.startSegment()
    })
    this.motion = motion
  }

  private endSegment(): void {
    if (this.runsLeft === 1 && this.index === this.lastIndex()) {
      this.complete()
      return
    }
    this.element.onEndAnimation(this.index, false, false, this.animation.id)
    if (this.index === this.lastIndex()) {
      this.runsLeft--
      this.index = this.firstIndex()
    } else {
      this.index += this.isReversed ? -1 : 1
    }
  }

  private complete(): void {
    const { finalState, autoreset, id } = this.animation
    this.index = -1
    this.motion = undefined
    if (finalState) this.setState(finalState)
    if (autoreset) this.reset()
    this.onEnd?.()
    this.element.onEndAnimation(-1, true, false, id)
  }

  private forgetMotion(): void {
    const { motion } = this
    this.motion = undefined
    motion?.cancel()
  }

  private segments(): readonly Segment[] {
    return this.animation.segments ?? []
  }

  private firstIndex(): number {
    return this.isReversed ? this.segments().length - 1 : 0
  }

  private lastIndex(): number {
    return this.isReversed ? 0 : this.segments().length - 1
  }

  private ends({ from, to }: Segment): { from: StateMap; to: StateMap } {
    return this.isReversed ? { from: to, to: from } : { from, to }
  }

  private setState(state: StateMap): void {
    const properties = Object.entries(state).filter(([name]) => !name.startsWith(STYLE))
    const style = Object.fromEntries(
      Object.entries(state)
        .filter(([name]) => name.startsWith(STYLE))
        .map(([name, value]) => [name.slice(STYLE.length), value]),
    )
    this.element.updateElement({ ...Object.fromEntries(properties), style, fromanim: true })
  }
}

/** In a segment every name is that of a style, even without "style_" in front. */
function stylesOf(state: StateMap): Styles {
  return Object.fromEntries(
    Object.entries(state).map(([name, value]) => [name.replace(STYLE, ''), String(value)]),
  )
}
