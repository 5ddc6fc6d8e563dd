// A panel with wheels for a date, a button to accept it and one to leave.

import type { Moment } from '../../../../common/moment'
import type { Client } from '../../../widget'
import { create } from '../../kit/create'
import { haptic } from '../../kit/haptic'
import { ownWords } from '../../kit/ownWords'
import { Panel } from '../../kit/panel'
import { makePressable } from '../../kit/press'
import { Wheel } from '../../kit/wheel'
import { choose, columnsOf } from './columns'
import type { Bounds, Column } from './columns'

export interface PickerOptions {
  readonly field: HTMLElement
  /** The name of the panel for people who don't see it. */
  readonly label: string
  /** The parts of this pattern are the wheels. */
  readonly pattern: string
  /**
   * The wheels show this date first, or the nearest one inside the bounds. Its parts without a
   * wheel stay in the result.
   */
  readonly start: Moment
  readonly bounds: Bounds
  /** Minutes between two rows. */
  readonly step: number
  readonly cancelText: string
  readonly doneText: string
  /**
   * Called after the panel has closed, for the accepting button and for Enter. Leaving in another
   * way doesn't call it.
   */
  readonly onDone: (date: Moment) => void
}

const LABELS: Readonly<Record<Column['part'], string>> = {
  year: 'Anno',
  month: 'Mese',
  date: 'Giorno',
  half: 'Metà della giornata',
  hour: 'Ora',
  hour12: 'Ora',
  minute: 'Minuti',
  second: 'Secondi',
}

/** Opens the panel. Gives a function that closes it without a choice. */
export function openPicker(client: Client, options: PickerOptions): () => void {
  const { field, label, pattern, bounds, step, cancelText, doneText, onDone } = options
  const columns = columnsOf(pattern, bounds, step)
  // The current state of the panel. Each turn replaces it by a choice that fits the bounds.
  let choice = choose(columns, bounds, options.start)
  const wheels = columns.map(
    ({ part, rows }) =>
      new Wheel(client, {
        rows: rows.map(({ text }) => text),
        label: ownWords(LABELS[part]),
        // `update` is declared further down, so it is wrapped in a function. Naming it directly
        // here would throw.
        onChoice: () => update(),
      }),
  )
  const show = (isSeen = true): void =>
    wheels.forEach((wheel, at) => wheel.show(choice.selected[at]!, choice.allowed[at]!, isSeen))
  // A turn of one wheel can move the others. From 31 March to April, the rows read are 31 and 04,
  // `choose` makes them 30 April, and `show` puts the day wheel on 30. Starting from `choice.date`
  // keeps what has no wheel, such as the time.
  const update = (): void => {
    const selected = wheels.map((wheel) => wheel.selected)
    choice = choose(columns, bounds, choice.date, selected)
    show()
  }

  // The cancelling button, the panel's own dismissal and the returned function share this way out.
  // It ends the haptic gesture that began with the opening.
  const close = (): void => {
    haptic(client, { type: 'gestureSelection', style: 'end' })
    panel.close()
  }
  const finish = (): void => {
    // The wheels are read once more, so the date matches the rows they have now, even if a turn
    // hasn't been reported yet.
    update()
    close()
    onDone(choice.date)
  }
  const content = create(
    'div',
    'picker',
    create(
      'div',
      'picker-toolbar',
      create('div', 'picker-toolbar-button picker-toolbar-cancel', createButton(cancelText, close)),
      create('div', 'picker-toolbar-button', createButton(doneText, finish)),
    ),
    create('div', 'picker-columns', ...wheels.map(({ node }) => node)),
  )
  content.addEventListener('keydown', (event) => {
    // On a button Enter has to press that button. Otherwise it would accept the date while the
    // focus is on the one for leaving.
    if (event.key !== 'Enter' || (event.target as HTMLElement).matches('.picker-button')) return
    event.preventDefault()
    finish()
  })
  haptic(client, { type: 'gestureSelection', style: 'start' })
  // `close` names `panel` before this line, which works because it runs after the panel exists.
  const panel = new Panel(client, { field, content, label, dismiss: close })
  show(false)
  // The keys work at once on the first wheel, and the page behind doesn't jump to it.
  wheels[0]?.node.focus({ preventScroll: true })
  return close
}

function createButton(text: string, onTap: () => void): HTMLElement {
  const button = create(
    'button',
    'picker-button disable-hover button button-clear',
    create('span', 'button-inner', text),
  )
  makePressable(button, onTap)
  return button
}
