export { onDrag } from '../../widget'
export type { Drag, DragHandler } from '../../widget'
