import type { PageEvent } from '../../../../common/events'
import { AltContainer } from '../altContainer'

export class IonNavController extends AltContainer {
  /** The user wants to go back, and nothing on the page has taken the step. */
  onBack?(event: PageEvent, element: this): unknown
  /** The user has swiped from this edge of the screen. */
  onEdgeSwipe?(event: { side: 'left' | 'right' }, element: this): unknown
}
