// Moves nodes, unless the user wants less motion: then they are in their place at once.

export interface Motion {
  /** In milliseconds. */
  readonly duration: number
  readonly easing?: string
}

type Styles = Readonly<Record<string, string>>

export function wantsLessMotion(): boolean {
  return matchMedia('(prefers-reduced-motion: reduce)').matches
}

/**
 * The node has its last styles from now on and is only seen to come there. `onArrival` runs once, also when the node is
 * hidden, leaves the page or is moved elsewhere on its way.
 */
export function move(
  node: HTMLElement,
  frames: readonly [Styles, ...Styles[]],
  { duration, easing = 'ease-in-out' }: Motion,
  onArrival: () => void = () => undefined,
): void {
  Object.assign(node.style, frames.at(-1))
  const animation = node.animate(frames as readonly Keyframe[] as Keyframe[], {
    duration: wantsLessMotion() ? 0 : duration,
    easing,
  })
  animation.finished.then(onArrival, onArrival)
}
