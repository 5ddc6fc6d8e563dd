// Chooses the colour of an option. Its row shows each colour that somebody tries, and the option gets the last one.

import { Colour } from '../../colours/colour'
import { ColourPicker } from '../../colours/picker'
import { ColourTopics } from '../../colours/topics'
import { create } from '../../widgets/kit/create'

/** Pixels between the row's colour and the popup. */
const GAP = 4

export function openColourPopup(panel: HTMLElement, swatch: HTMLElement, input: HTMLInputElement): void {
  const before = input.value
  // Setting the value by code fires no event, so the option's draft learns nothing while colours
  // are tried.
  const show = (colour: string): void => {
    input.value = colour
    swatch.style.background = colour
  }
  const topics = new ColourTopics()
  const host = create('div', 'widget-colorpicker')
  const confirm = create('button', '', 'Set color')
  const cancel = create('button', '', 'Cancel')
  const buttons = create('div', '', confirm, cancel)
  const popup = create('div', '', host, buttons)
  const cover = create('div', '', popup)
  cover.id = 'widget-editor-colorpicker-overlay'
  popup.id = 'widget-editor-colorpicker-popup'
  buttons.id = 'widget-editor-colorpicker-buttons'
  confirm.id = 'confirm-button-colorpicker'
  cancel.id = 'cancel-button-colorpicker'
  popup.role = 'dialog'
  popup.ariaLabel = 'Colour'
  popup.tabIndex = -1

  const picker = new ColourPicker(host, topics, 'option')
  const known = Colour.read(before)
  // A text that gives no colour leaves the picker as it starts.
  if (known) picker.setColour(known)
  topics.subscribe('option', (colour) => show(colour.getRGBA()))

  const close = (): void => {
    cover.remove()
    swatch.focus()
  }
  const leave = (): void => {
    show(before)
    close()
  }
  confirm.addEventListener('click', () => {
    // The row listens for this event and takes the value into the draft.
    input.dispatchEvent(new Event('input'))
    close()
  })
  cancel.addEventListener('click', leave)
  cover.addEventListener('click', ({ target }) => target === cover && leave())
  cover.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape') return
    // The panel around this leaves on Escape as well, so without this all its edits would go with
    // the popup.
    event.stopPropagation()
    leave()
  })

  // Has to be in the page before it is measured, since offsetHeight is 0 until then.
  panel.append(cover)
  const { top, bottom } = swatch.getBoundingClientRect()
  const { offsetHeight: height } = popup
  // With the row's colour from 480 to 500 and a popup 300 high in a cover of 800, the lower end
  // would be at 804, so the popup goes above, to 176. Zero is the least, which keeps its upper
  // edge in view.
  const isRoomBelow = bottom + GAP + height <= cover.offsetHeight
  popup.style.top = `${isRoomBelow ? bottom + GAP : Math.max(0, top - height - GAP)}px`
  popup.focus()
}
