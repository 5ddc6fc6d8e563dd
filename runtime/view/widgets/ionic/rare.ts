import { rareWidgets } from '../../../../common/widgetTable'
import type { Reports } from '../../../../common/widgetTable'
import { callClient } from '../../clientMethods'
import type { PageEvent } from '../../events'
import { shownBy } from '../../remElem'
import type { PageChange } from '../altContainer'
import { fromRows } from '../fromRows'

const Base = fromRows(rareWidgets)

/** Options that appear behind an item when the user swipes it. */
export class IonSwipe extends Base.IonSwipe {
  /**
   * Entries of a value list, or records with `icon`, `label`, `code` and `style`. A full swipe chooses the one with the
   * style "default".
   */
  commands?: readonly object[] | string

  /** `code`: the code of the chosen option. */
  onSwipeSelected?(code: unknown, element: this): unknown

  show(isOpen: boolean): void {
    callClient(this, 'show', [isOpen])
  }
}

export class IonTabs extends Base.IonTabs {
  static override readonly reports: Reports<keyof IonTabs> = {
    ...Base.IonTabs.reports,
    selectedPage: 'state',
  }

  /** From 0. */
  selectedPage?: number

  onChangePage?(change: PageChange, element: this): unknown
}

export class IonTab extends Base.IonTab {}

export class IonSegment extends Base.IonSegment {
  static override readonly reports: Reports<keyof IonSegment> = { ...Base.IonSegment.reports, value: 'input' }
  static override showingOf = shownBy('value')

  /** The value of the chosen button. */
  value?: string | number | boolean | null

  onChange?(event: undefined, element: this): unknown
}

export class IonSegmentButton extends Base.IonSegmentButton {
  value?: string | number | boolean | null
}

export class IonRange extends Base.IonRange {
  static override readonly reports: Reports<keyof IonRange> = { ...Base.IonRange.reports, value: 'input' }
  static override showingOf = shownBy('value')

  /** With `dualKnobs` it holds both ends. */
  value?: number | { lower: number; upper: number } | null

  /** Called while the user pulls the knob. */
  onInput?(event: PageEvent, element: this): unknown
  onChange?(event: PageEvent, element: this): unknown
}
