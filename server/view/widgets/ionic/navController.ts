import type { PageEvent } from '../../events'
import { AltContainer } from '../altContainer'

export class IonNavController extends AltContainer {
  /** The user wants to go back, and nothing on the page took the step. */
  onBack?(event: PageEvent, element: this): unknown
  /** A finger has come in from that side of the screen. */
  onEdgeSwipe?(event: { side: 'left' | 'right' }, element: this): unknown
}
