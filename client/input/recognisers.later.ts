// What recognises touch gestures.

import Hammer from 'hammerjs'

export const RECOGNISERS = {
  doubleTap: () => new Hammer.Tap({ event: 'doubleTap', taps: 2 }),
  press: () => new Hammer.Press({ event: 'press' }),
  swipe: () => new Hammer.Swipe({ event: 'swipe', velocity: 0.1 }),
  pinch: () => new Hammer.Pinch({ event: 'pinch' }),
  rotate: () => new Hammer.Rotate({ event: 'rotate' }),
  pan: () => new Hammer.Pan({ event: 'pan' }),
  /** Two fingers that move down the screen. */
  exitswipe: () =>
    new Hammer.Swipe({
      event: 'exitswipe',
      pointers: 2,
      direction: Hammer.DIRECTION_DOWN,
      threshold: 10,
      velocity: 0.3,
    }),
}

export type Recogniser = keyof typeof RECOGNISERS

export function createManager(root: HTMLElement): HammerManager {
  return new Hammer.Manager(root, {
    // The recognisers only watch. The page still scrolls, and texts can be selected.
    touchAction: 'auto',
    cssProps: {} as CssProps,
    // Pointer events end when the browser begins to scroll. Touch events don't.
    inputClass: Hammer.TouchMouseInput,
  })
}
