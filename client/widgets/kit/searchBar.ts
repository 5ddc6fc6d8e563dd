// The parts around a field for searching: its picture, and a button that empties it.

import { create } from './create'
import { ownWords } from './ownWords'
import { keepFocus } from './press'

/** `onClear`: called when the user presses that button. The field still has its text then. */
export function createSearchBar(field: HTMLInputElement, onClear: () => void): HTMLElement {
  field.classList.add('searchbar-input')
  const clear = create('button', 'searchbar-clear-icon disable-hover button button-clear want-click')
  clear.tabIndex = -1
  clear.ariaLabel = ownWords('Cancella')
  keepFocus(clear)
  clear.addEventListener('click', onClear)
  const bar = create(
    'ion-searchbar',
    'searchbar-left-aligned',
    create('div', 'searchbar-input-container', create('div', 'searchbar-search-icon'), field, clear),
  )
  field.addEventListener('input', () => showState(bar, field))
  field.addEventListener('focus', () => bar.classList.add('searchbar-has-focus'))
  field.addEventListener('blur', () => bar.classList.remove('searchbar-has-focus'))
  return bar
}

/** Must also be called after a change by code. */
export function showState(bar: HTMLElement, { value }: HTMLInputElement): void {
  bar.classList.toggle('searchbar-has-value', value !== '')
}
