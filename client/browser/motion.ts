// Moves nodes. Users who want less motion see them at their new place at once.

export interface Motion {
  /** In milliseconds. */
  readonly duration: number
  readonly delay?: number
  readonly easing?: string
}

export type Styles = Readonly<Record<string, string>>

const EASINGS: ReadonlyMap<string, string> = new Map([['bounce', 'cubic-bezier(0, 1.8, 1, 1.8)']])

/** An easing that a design names, as browsers know it. Nothing when they don't: they would refuse the whole animation. */
export function knownEasing(name: string): string | undefined {
  const easing = EASINGS.get(name) ?? name
  return CSS.supports('transition-timing-function', easing) ? easing : undefined
}

export function wantsLessMotion(): boolean {
  return matchMedia('(prefers-reduced-motion: reduce)').matches
}

/** Shows the movement. The node's own styles don't change. */
export function animate(
  node: Element,
  frames: readonly Styles[],
  { duration, delay = 0, easing = 'ease-in-out' }: Motion,
): Animation {
  const isStill = wantsLessMotion()
  return node.animate(frames as Keyframe[], {
    duration: isStill ? 0 : duration,
    delay: isStill ? 0 : delay,
    easing,
    fill: 'backwards',
  })
}

/**
 * The node has its final styles at once, and is only shown on its way there. `onArrival` is called once, even if the
 * node is hidden, leaves the page or is moved elsewhere on its way.
 */
export function move(
  node: Element & ElementCSSInlineStyle,
  frames: readonly [Styles, ...Styles[]],
  motion: Motion,
  onArrival: () => void = () => undefined,
): Animation {
  Object.assign(node.style, frames.at(-1))
  const animation = animate(node, frames, motion)
  animation.finished.then(onArrival, onArrival)
  return animation
}

/** Whether the node is moving to another place. Endless turning doesn't count. */
function isMoving(node: HTMLElement): boolean {
  return node.getAnimations().some(({ playState, effect }) => {
    if (playState !== 'running' || !(effect instanceof KeyframeEffect)) return false
    const isEndless = effect.getComputedTiming().endTime === Infinity
    return !isEndless && effect.getKeyframes().some((frame) => 'transform' in frame)
  })
}

/** Whether the node is visible and nothing around it moves. Only then can it be scrolled and take the focus. */
export function isInPlace(inner: HTMLElement, root: HTMLElement): boolean {
  for (let node: HTMLElement | null = inner; node !== root; node = node.parentElement)
    if (!node || node.style.display === 'none' || isMoving(node)) return false
  return root.isConnected
}
