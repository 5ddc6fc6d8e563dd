// A field for searching.

import { plainText } from '../../../common/texts'
import { COLOURS } from '../../../common/widgetTable'
import { declareProperties } from '../../widget'
import type { ElementDescription, PropertySet, PropertyTable } from '../../widget'
import { Input } from '../base/input'
import { setWords } from '../kit/classWords'
import { create } from '../kit/create'
import { goOnWithEnter } from '../kit/focusChain'
import { setIcon } from '../kit/icons'
import { platformOf } from '../kit/platform'
import { keepFocus } from '../kit/press'
import { createSearchBar, showState } from '../kit/searchBar'

const PLACEHOLDER = 'Search'
const CANCEL = 'Cancel'

const properties = declareProperties<IonSearchbar>({
  className: (element, words: unknown) => setWords(element, 'screen', plainText(words ?? ''), element.bar),
  color: ({ bar }, colour: unknown) => {
    for (const known of COLOURS) bar.toggleAttribute(known, known === colour)
  },
  placeholder: ({ domObj }, text: unknown) => {
    domObj.placeholder = plainText(text ?? PLACEHOLDER)
    domObj.ariaLabel = domObj.placeholder
  },
  showCancel: ({ bar }, isShown: unknown) => bar.classList.toggle('searchbar-show-cancel', isShown === true),
  cancelText: (element, text: unknown) => element.setCancelText(plainText(text ?? CANCEL)),
  clearOnFocus: (element, isOn: unknown) => (element.clearsOnFocus = isOn === true),
  preventClick: (element, isOn: unknown) => (element.keepsTaps = isOn === true),
})

/** Milliseconds. Taps beside the field are ignored for as long as it has the focus, which is less than a day. */
const A_DAY = 86_400_000

export class IonSearchbar extends Input {
  declare domObj: HTMLInputElement
  bar!: HTMLElement
  clearsOnFocus = false
  /** A tap beside the field leaves the field and does nothing else. */
  keepsTaps = false
  private readonly cancel = create('button')
  /** The user has emptied the field, and may still type something else. */
  private hasCleared = false

  override get properties(): PropertyTable {
    return properties
  }

  override getRootObject(): HTMLElement {
    return this.bar
  }

  protected override createNode(): HTMLElement {
    const field = create('input')
    field.type = 'search'
    field.enterKeyHint = 'search'
    this.bar = createSearchBar(field, () => this.clear())
    this.addCancel()
    letTapsGoFirst(field)
    field.addEventListener('focus', () => this.onEnter())
    field.addEventListener('blur', () => this.onLeave())
    field.addEventListener('input', () => (this.hasCleared = false))
    goOnWithEnter(this, this.bar)
    return field
  }

  override build(description: ElementDescription): void {
    super.build({ placeholder: PLACEHOLDER, ...description })
  }

  override updateElement(props: PropertySet): void {
    super.updateElement(props)
    showState(this.bar, this.domObj)
  }

  protected override get ownEvents(): readonly string[] {
    return [...super.ownEvents, 'onClear', 'onCancel']
  }

  override close(firstLevel = false, triggerAnimation = false): void {
    if (document.activeElement === this.domObj) this.onLeave()
    super.close(firstLevel, triggerAnimation)
  }

  /** Android shows an arrow instead of the text. */
  setCancelText(text: string): void {
    if (platformOf(this.client) === 'ios') this.cancel.textContent = text
    else this.cancel.ariaLabel = text
  }

  private addCancel(): void {
    const { bar, cancel, client } = this
    const platform = platformOf(client)
    cancel.className = `searchbar-${platform}-cancel disable-hover button button-clear want-click`
    cancel.tabIndex = -1
    this.setCancelText(CANCEL)
    if (platform === 'ios') bar.append(cancel)
    else {
      const icon = create('ion-icon')
      setIcon(client, icon, 'arrow-back')
      cancel.append(icon)
      bar.firstElementChild?.prepend(cancel)
    }
    keepFocus(cancel)
    cancel.addEventListener('click', () => {
      if (this.domObj.value !== '') this.empty('change')
      this.domObj.blur()
      this.sendEvent('onCancel')
    })
  }

  /** Empties the field. The end of the edit is only reported when the user leaves the field without typing again. */
  private clear(): void {
    this.domObj.focus()
    if (this.domObj.value !== '') this.empty()
    this.hasCleared = true
    this.sendEvent('onClear')
  }

  /** Empties the field as if the user had deleted the text. */
  private empty(end?: 'change'): void {
    this.updateElement({ value: '' })
    this.domObj.dispatchEvent(new InputEvent('input', { bubbles: true }))
    if (end) this.domObj.dispatchEvent(new Event('change', { bubbles: true }))
    else if (!this.asked.has('onInput')) this.client.mainFrame.sendEvents([this.changeEvent('value', '')])
  }

  private onEnter(): void {
    if (this.clearsOnFocus && this.domObj.value !== '') {
      this.empty()
      this.hasCleared = true
    }
    if (this.keepsTaps) this.client.mainFrame.preventClick(A_DAY)
  }

  private onLeave(): void {
    if (this.keepsTaps) this.client.mainFrame.preventClick()
    const isEmptied = this.hasCleared && this.domObj.value === ''
    this.hasCleared = false
    if (isEmptied) this.domObj.dispatchEvent(new Event('change', { bubbles: true }))
  }
}

/**
 * Somebody who types and then taps a button wants what the button does. So the search that follows the typing has to
 * wait for the tap.
 */
function letTapsGoFirst(field: HTMLInputElement): void {
  let isPressed = false
  const onPress = (): void => {
    isPressed = true
    const release = (): void => void setTimeout(() => (isPressed = false))
    window.addEventListener('mouseup', release, { once: true, capture: true })
  }
  field.addEventListener('focus', () => window.addEventListener('mousedown', onPress, true))
  field.addEventListener('blur', () => window.removeEventListener('mousedown', onPress, true))
  field.addEventListener(
    'change',
    (event) => {
      // Events that the field makes itself have no press to wait for.
      if (!isPressed || !event.isTrusted) return
      event.stopImmediatePropagation()
      const tell = (): void => void field.dispatchEvent(new Event('change', { bubbles: true }))
      // The click comes right after the release.
      window.addEventListener('mouseup', () => setTimeout(tell), { once: true })
    },
    true,
  )
}
