export { move, wantsLessMotion } from '../../widget'
export type { Motion } from '../../widget'
