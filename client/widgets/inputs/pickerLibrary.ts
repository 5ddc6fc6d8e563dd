// The library for choosing colours. It is loaded when the first picker is seen.

import Pickr from '@simonwep/pickr'
import { htmlEscape } from '../../../common/texts'
import { addSheet } from '../../browser/sheet'
import type { Wrapped } from '../kit/wrappedWidget'
import type { PickerSettings } from './colorPicker'
import css from './picker.scss?inline'
import { ownWords } from '../kit/ownWords'

addSheet(css)

/**
 * Shown for an empty value as well as an absent one, since both callers of show use value ||
 * FIRST.
 */
const FIRST = 'rgb(193, 66, 66)'

/** They follow the language of the page, which may change. */
const textsNow = () => ({
  'ui:dialog': ownWords('Scelta del colore', 'Choice of a colour'),
  'btn:toggle': ownWords('Scegli un colore', 'Choose a colour'),
  'btn:last-color': ownWords('Colore di prima', 'Colour before'),
  'aria:btn:save': ownWords('Salva e chiudi', 'Save and close'),
  'aria:btn:cancel': ownWords('Annulla e chiudi', 'Cancel and close'),
  'aria:input': ownWords('Testo del colore', 'Text of the colour'),
  'aria:palette': ownWords('Tavolozza', 'Palette'),
  'aria:hue': ownWords('Tinta', 'Hue'),
  'aria:opacity': ownWords('Opacità', 'Opacity'),
})

/**
 * Keeps one Pickr in step with its widget. Colours of the app go in through show, which holds back
 * reports; colours of the user go out through tell, on saving and, if onInput is asked for, on
 * each change.
 */
export class Picker {
  private readonly picker: Pickr
  private readonly isInline: boolean
  /** The app sets the colour, which the library tells like the user's own change. */
  private isSetting = false

  constructor(
    node: HTMLElement,
    { theme, type, inline, saveString, cancelString, hideButtons, disabled, value }: PickerSettings,
    private readonly element: Wrapped,
  ) {
    // Pickr puts its button in the place of el, unless el itself is to be the button. A child is
    // given up for this, so node stays where it is.
    const el = document.createElement('div')
    node.replaceChildren(el)
    const isFull = type === 'full'
    const isInline = inline === true
    this.isInline = isInline
    this.picker = new Pickr({
      el,
      theme: theme ?? 'monolith',
      appClass: 'color-picker-obj',
      // The theme's colours are known there.
      container: element.client.root,
      inline: isInline,
      showAlways: isInline,
      useAsButton: isInline,
      disabled: disabled === true,
      defaultRepresentation: 'HEXA',
      components: {
        hue: true,
        preview: isFull,
        opacity: isFull,
        interaction: {
          hex: isFull,
          rgba: isFull,
          input: isFull,
          save: !hideButtons,
          cancel: !hideButtons,
        },
      },
      // These texts become markup.
      i18n: {
        ...textsNow(),
        'btn:save': htmlEscape(saveString ?? 'Save'),
        'btn:cancel': htmlEscape(cancelString ?? 'Cancel'),
      },
    })
    // Runs before the handlers are attached, so the first colour is not told as a choice of the
    // user.
    this.show(value || FIRST)
    this.picker.on('save', (colour: Pickr.HSVaColor | null) => {
      this.tell(colour, 'onChange')
      // An inline panel has no button that could open it again, so it stays.
      if (!isInline) this.picker.hide()
    })
    this.picker.on('change', (colour: Pickr.HSVaColor) => {
      if (!this.isSetting && element.asked.has('onInput')) this.tell(colour, 'onInput')
    })
  }

  change({ disabled, value, ...others }: PickerSettings): boolean {
    // The other settings, such as theme, type and the texts, are read in the constructor alone.
    // False says that nothing was applied, not even the value that came with them.
    if (Object.keys(others).length > 0) return false
    // Undefined means that the change doesn't speak of it, and the state stays. Anything else that
    // isn't truthy enables.
    if (disabled) this.picker.disable()
    else if (disabled !== undefined) {
      // Enabling comes before show, which does nothing on a disabled picker.
      this.picker.enable()
      // The library has hidden the panel, and nobody could open it.
      if (this.isInline) this.picker.show()
    }
    // A row without a colour doesn't keep that of the row before.
    if (value !== undefined) this.show(value || FIRST)
    return true
  }

  colour(format: string | undefined): string {
    const colour = this.picker.getColor()
    // The present colour, saved or not. Without a format it is an rgba text with its numbers
    // rounded to two decimals; 'hexa' gives '#123456' for an opaque colour.
    return format === 'hexa' || format === 'hex' ? colour.toHEXA().toString() : colour.toRGBA().toString(2)
  }

  get saved(): string {
    // Follows the app's colours too, because show applies them. Without a selected colour it is
    // the empty text.
    return this.picker.getSelectedColor()?.toHEXA().toString() ?? ''
  }

  destroy(): void {
    // The panel hangs in the client's root and not in node, so emptying node would leave it
    // behind.
    this.picker.destroyAndRemove()
  }

  private show(colour: string): void {
    this.isSetting = true
    // Silent, this moves the panel without taking the colour as the selected one. The applyColor
    // after it does that, and its true keeps the save event from firing.
    this.picker.setColor(colour, true)
    this.picker.applyColor(true)
    this.isSetting = false
  }

  /**
   * A colour of null is told as the empty text.
   */
  private tell(colour: Pickr.HSVaColor | null, event: string): void {
    const { client } = this.element
    client.mainFrame.sendEvents([
      this.element.changeEvent('value', colour?.toHEXA().toString() ?? ''),
      ...this.element.eventIfAsked(event),
    ])
  }
}
