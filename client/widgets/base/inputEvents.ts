// Reports what the user enters. One list holds the field's error text, then its value, and then the event that the
// application has asked for.

import type { ClientEvent } from '../../../common/protocol'
import { isDateInput, isHalfDate } from '../../element/errors'
import { findElementFromDomObj } from '../../element/nodes'
import type { Input } from './input'
import { fieldText, isField, isRadio } from './inputValue'
import type { Field } from './inputValue'
import { uploadFiles } from './upload'

const SELECTION_EVENTS = ['keyup', 'touchend', 'select', 'input', 'mouseup']
const SELECTION_DELAY = 100

/** `asked`: the events that the application wants. */
export function listenToField(input: Input, field: HTMLElement, asked: ReadonlySet<string>): void {
  if (!isField(field)) return
  field.onchange = (event) => {
    if (event.type === 'change' && isHalfDate(field)) return
    input.isTyping = false
    input.isEditing = false
    if (asked.has('onUpload') && field instanceof HTMLInputElement && field.files) upload(input, field.files)
    input.number?.finish(fieldText('number', input.value))
    input.checkError(true)
    if (asked.has('onChange') || !asked.has('onInput'))
      report(input, event, asked.has('onChange') && 'onChange')
    // The key presses have been reported. The browser may have changed the text at the end of the edit.
    else if (input.hasNews()) report(input, event, 'onInput')
  }
  field.oninput = (event) => {
    input.isTyping = true
    input.isEditing = true
    if (isHalfDate(field) || input.number?.isIncomplete) return
    input.checkError()
    if (asked.has('onInput')) report(input, event, 'onInput')
  }
  field.addEventListener('blur', () => input.leave())
  field.addEventListener('beforeinput', (event) => input.number?.take(event as InputEvent))
  field.addEventListener('keydown', (event) => input.number?.count(event as KeyboardEvent))
  // Browsers don't tell when the same file is chosen again, after it was refused for example.
  if (field.type === 'file') field.addEventListener('click', () => (field.value = ''))
  if (isDateInput(field)) reportIncompleteDate(input, field)
  if (asked.has('onSelectionChange'))
    for (const name of SELECTION_EVENTS) field.addEventListener(name, () => input.checkSelection())
}

function report(input: Input, event: Event, name: string | false): void {
  const events = [...input.changeValueEvent(), ...uncheckedRadios(input)]
  if (name) events.push({ obj: input.id, id: name, content: input.saveEvent(event) })
  input.client.mainFrame.sendEvents(events)
}

/** The browser doesn't report that the other fields of the group are no longer chosen. */
function uncheckedRadios({ client, domObj }: Input): ClientEvent[] {
  if (!isRadio(domObj) || domObj.name === '') return []
  const group = document.querySelectorAll<HTMLInputElement>(
    `input[type=radio][name=${CSS.escape(domObj.name)}]`,
  )
  return [...group]
    .filter((radio) => radio !== domObj && radio.form === domObj.form)
    .flatMap((radio) => findElementFromDomObj(client, radio) ?? [])
    .map(({ id }) => ({
      obj: id,
      id: 'chgProp',
      content: { name: 'checked', value: false, clid: client.id },
    }))
}

/** Nobody has heard of half a date while its user typed. So it must be reported when he leaves the field. */
function reportIncompleteDate(input: Input, field: HTMLInputElement): void {
  const onLeave = (event: Event): void => {
    const isWrong = field.value === '' && (field.validationMessage || input.errorMessage)
    if (isWrong || input.isTyping) field.onchange?.(event)
  }
  field.addEventListener('blur', onLeave)
  field.addEventListener('keydown', (event) => {
    if (event.key === 'Enter') onLeave(event)
  })
}

/**
 * When files are refused, the field shows the reason that the receiver gives. Otherwise a large one could arrive after the one
 * that was chosen in its place.
 */
function upload(input: Input, chosen: FileList): void {
  const files = [...chosen]
  const send = () => uploadFiles(input.client, { msgType: 'input-upload', objId: input.id }, files)
  input.lastUpload = input.lastUpload.then(send).catch((error: Error) => {
    console.error(`The upload of ${input.name} failed:`, error)
    input.setError(error.message)
    input.drawErrorPopup()
    input.client.mainFrame.sendEvents([input.changeEvent('errorText', error.message)])
  })
}

/** Reports a selection once it has stayed the same for a moment. */
export class SelectionWatch {
  private timer: ReturnType<typeof setTimeout> | undefined
  private start: number | null = null
  private end: number | null = null

  check(input: Input, field: Field): void {
    this.timer ??= setTimeout(() => {
      this.timer = undefined
      const { selectionStart, selectionEnd } = field as HTMLInputElement
      if (selectionStart === this.start && selectionEnd === this.end) return
      this.start = selectionStart
      this.end = selectionEnd
      input.sendEvent('onSelectionChange', selectionOf(field))
    }, SELECTION_DELAY)
  }

  stop(): void {
    clearTimeout(this.timer)
  }
}

/** The selection of dates and the like can't be read. */
export function selectionOf(field: HTMLElement): { start: number | null; end: number | null; text: string } {
  const { selectionStart: start, selectionEnd: end, value } = field as Partial<HTMLInputElement>
  if (typeof start !== 'number' || typeof end !== 'number') return { start: null, end: null, text: '' }
  return { start, end, text: value!.slice(start, end) }
}
