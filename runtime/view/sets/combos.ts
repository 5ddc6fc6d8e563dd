// The general combo box and the menu behind a row of a list.

import { widgetOfSet } from '../description'
import { designWith } from '../design'
import { IonAutoComplete } from '../widgets/ionic/autoComplete'
import { fromRows } from '../widgets/fromRows'
import { told } from '../../../common/widgetMembers'

class Autocomplete extends IonAutoComplete {
  /** False lets the user choose, but not type. */
  canFilter?: boolean
  readonly?: boolean
  /** Class words and styles of all rows. */
  rowClass?: string
  rowStyle?: Readonly<Record<string, string>>
  /** "svg:name", "cls:words", "ion:name", or the address of a picture. A press on it is an `onClick`. */
  rightImage?: string
}

const { SwipeMenu } = fromRows({
  SwipeMenu: {
    tag: 'div',
    properties: {
      commands: { own: 'any' },
      /** The label of the command that a full slide takes. */
      default: { own: 'text' },
      swipeMenuOpen: { own: 'flag' },
    },
    events: { onSwipeSelected: told<unknown>() },
    reports: { swipeMenuOpen: 'state' },
  },
})

export const combo = designWith<Autocomplete>({ class: 'Autocomplete', [widgetOfSet]: Autocomplete })
export const swipeMenu = designWith<InstanceType<typeof SwipeMenu>>({
  class: 'SwipeMenu',
  [widgetOfSet]: SwipeMenu,
})
