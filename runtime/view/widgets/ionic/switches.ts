// Widgets that are on or off.

import type { Reports } from '../../../../common/widgetTable'
import { mobileWidgets } from '../../../../common/widgetTable'
import type { PageEvent } from '../../events'
import { RemElem, shownBy } from '../../remElem'
import { fromRows } from '../fromRows'

const Base = fromRows(mobileWidgets)
/**
 * The three switches share this one object, so a change here reaches all of them. It starts from
 * the reports of RemElem, not from those of the table's rows as the menu and the tabs do.
 */
const reports: Reports = { ...RemElem.reports, checked: 'input' }

export class IonCheckbox extends Base.IonCheckbox {
  static override readonly reports = reports
  static override showingOf = shownBy('checked')

  checked?: boolean | null

  onChange?(event: PageEvent, element: this): unknown
}

export class IonToggle extends Base.IonToggle {
  static override readonly reports = reports
  static override showingOf = shownBy('checked')

  checked?: boolean | null

  onChange?(event: PageEvent, element: this): unknown
}

/**
 * The button reports `checked` but not `value`: in a group, IonList reports the chosen value.
 */
export class IonRadio extends Base.IonRadio {
  static override readonly reports = reports
  static override showingOf = shownBy('checked')

  checked?: boolean | null
  /** The value that the list gets when this button is chosen. */
  value?: string | number | boolean | null

  onChange?(event: PageEvent, element: this): unknown
}
