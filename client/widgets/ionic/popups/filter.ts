// The field in which the user searches a list of choices.

import { create } from '../../kit/create'
import { createSearchBar } from '../../kit/searchBar'

export function createFilter(
  placeholder = 'Search',
  onChange: (text: string) => void,
): { bar: HTMLElement; field: HTMLInputElement } {
  const field = create('input')
  field.type = 'text'
  field.placeholder = placeholder
  field.ariaLabel = placeholder
  field.addEventListener('input', () => onChange(field.value))
  const searchbar = createSearchBar(field, () => {
    field.value = ''
    // Setting the value from code fires no event, so this one runs the listener above, and
    // `onChange` gets the empty text as if the user had deleted it.
    field.dispatchEvent(new InputEvent('input'))
  })
  return { bar: create('ion-toolbar', 'toolbar', create('div', 'toolbar-content', searchbar)), field }
}
