// The field that shortens a list of choices.

import { create } from '../../kit/create'

export function createFilter(
  placeholder = 'Search',
  onChange: (text: string) => void,
): { bar: HTMLElement; field: HTMLInputElement } {
  const field = create('input', 'searchbar-input')
  field.type = 'text'
  field.placeholder = placeholder
  field.setAttribute('aria-label', placeholder)
  const clear = create('button', 'searchbar-clear-icon disable-hover button button-clear')
  clear.setAttribute('aria-label', 'Cancella')
  const inner = create(
    'div',
    'searchbar-input-container',
    create('div', 'searchbar-search-icon'),
    field,
    clear,
  )
  const searchbar = create('ion-searchbar', '', inner)
  const change = (): void => {
    searchbar.classList.toggle('searchbar-has-value', field.value !== '')
    onChange(field.value)
  }
  field.addEventListener('input', change)
  field.addEventListener('focus', () => searchbar.classList.add('searchbar-has-focus'))
  field.addEventListener('blur', () => searchbar.classList.remove('searchbar-has-focus'))
  // The field keeps the focus.
  clear.addEventListener('pointerdown', (event) => event.preventDefault())
  clear.addEventListener('click', () => {
    field.value = ''
    change()
  })
  return { bar: create('ion-toolbar', 'toolbar', create('div', 'toolbar-content', searchbar)), field }
}
