import type { PROGRESS_EASINGS } from '../../../common/widgets/drawn'

export type Easing = (typeof PROGRESS_EASINGS)[number]

/** Where each of the four falls of a ball ends, where its lowest point in time lies, and how high the ball stays. */
const FALLS = [
  { end: 1, middle: 0, height: 0 },
  { end: 2, middle: 1.5, height: 0.75 },
  { end: 2.5, middle: 2.25, height: 0.9375 },
  { end: 2.75, middle: 2.625, height: 0.984375 },
] as const

/** How far a movement has come at each share of its time. */
export const easings: Readonly<Record<Easing, (time: number) => number>> = {
  linear: (time) => time,
  easeIn: (time) => time ** 3,
  easeOut: (time) => 1 - (1 - time) ** 3,
  easeInOut: (time) => (time < 0.5 ? 4 * time ** 3 : 1 - (2 - 2 * time) ** 3 / 2),
  bounce(time) {
    const { middle, height } = FALLS.find(({ end }) => time * 2.75 < end) ?? FALLS[3]
    return 7.5625 * (time - middle / 2.75) ** 2 + height
  },
}
