import { rareWidgets } from '../../../../common/widgetTable'
import type { Reports } from '../../../../common/widgetTable'
import { callClient } from '../../clientMethods'
import type { PageEvent } from '../../events'
import { shownBy } from '../../remElem'
import type { PageChange } from '../altContainer'
import { fromRows } from '../fromRows'

const Base = fromRows(rareWidgets)

/** Options of an item that a swipe uncovers. */
export class IonSwipe extends Base.IonSwipe {
  /** Entries of a value list, or records with `icon`, `label`, `code` and `style`; the style "default" is a whole swipe. */
  commands?: readonly object[] | string

  /** Gets the option's code. */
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

  /** Of the chosen button. */
  value?: string | number | boolean | null

  onChange?(event: undefined, element: this): unknown
}

export class IonSegmentButton extends Base.IonSegmentButton {
  value?: string | number | boolean | null
}

export class IonRange extends Base.IonRange {
  static override readonly reports: Reports<keyof IonRange> = { ...Base.IonRange.reports, value: 'input' }
  static override showingOf = shownBy('value')

  /** With `dualKnobs` both ends. */
  value?: number | { lower: number; upper: number } | null

  /** While the user pulls. */
  onInput?(event: PageEvent, element: this): unknown
  onChange?(event: PageEvent, element: this): unknown
}
