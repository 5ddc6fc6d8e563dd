// The code of the widgets' benchmark that runs in the page. The same rows are made of widgets and of plain elements.

import type { ElementDescription } from '../client/element/description'
import { installBootstrap } from '../client/widgets/bootstrap/install'
import { startClient } from '../client/widgets/ionic/mobile.fixture'
import { installMaterial } from '../client/widgets/material/install'
import type { ClientCommand } from '../common/protocol'

export interface Times {
  shown: number
  changed: number
}

const ROWS = 1000

/** What a row of each set is made of: a button, a field and a switch. The names are those of the properties that change. */
const SETS = {
  mobile: [
    { class: 'IonButton', label: 'Aggiungi' },
    { class: 'IonInput', value: 'Margherita' },
    { class: 'IonToggle', checked: true },
  ],
  bootstrap: [
    { class: 'BSButton', label: 'Aggiungi' },
    { class: 'BSInput', value: 'Margherita' },
    { class: 'BSInput', type: 'checkbox', label: 'Senza glutine', checked: true },
  ],
  material: [
    { class: 'MDButton', innerText: 'Aggiungi' },
    { class: 'MDInput', value: 'Margherita' },
    { class: 'MDToggle', type: 'switch', checked: true },
  ],
} as const
export type SetName = keyof typeof SETS

/**
 * The row numbers from 0 to 999, from which ids and new texts are made.
 */
const rows = Array.from({ length: ROWS }, (_, row) => row)

export function measureWidgets(set: SetName): Times {
  const { client, run } = startClient()
  // The mobile set needs no installation here, as its client comes from the mobile fixture.
  if (set === 'bootstrap') installBootstrap(client)
  if (set === 'material') installMaterial(client)
  const parts = SETS[set]
  // Described before the clock starts. Row 7 gets the id "row7" and its parts "7-0", "7-1" and
  // "7-2", by which the commands below find them.
  const elements = rows.map((row): ElementDescription => ({
    class: 'Container',
    id: `row${row}`,
    children: parts.map((part, at) => ({ ...part, id: `${row}-${at}` })),
  }))
  const shown = timed(() => run([{ id: 'openView', cnt: { id: 'rows', elements } }]))
  // Without the class, the first key left is the one that holds the button's text: "label" for
  // mobile and bootstrap, "innerText" for material. It must therefore stay right behind the class
  // in each set.
  const [{ class: _, ...button }] = parts
  const [label] = Object.keys(button)
  // Three commands for each row, 3,000 in all, go out in a single run.
  const commands = rows.flatMap((row): ClientCommand[] => [
    { obj: `${row}-0`, id: 'updateElement', cnt: { [label!]: `Togli ${row}` } },
    { obj: `${row}-1`, id: 'updateElement', cnt: { value: `Diavola ${row}` } },
    { obj: `${row}-2`, id: 'updateElement', cnt: { checked: false } },
  ])
  const changed = timed(() => run(commands))
  const last = ROWS - 1
  const { textContent } = document.getElementById(`row${last}`)!
  const { value } = document.querySelector<HTMLInputElement>(
    `#row${last} input[type=text], #row${last} input`,
  )!
  // Looks at the last row, outside the clock. If "Togli 999" or "Diavola 999" is missing, the
  // times would stand for work that wasn't done.
  if (!textContent.includes(`Togli ${last}`) || value !== `Diavola ${last}`)
    throw new Error('The rows are not there')
  client.root.remove()
  // The next renderer brings its sheets again.
  document.adoptedStyleSheets = []
  return { shown, changed }
}

export function measurePlain(): Times {
  const root = document.createElement('div')
  document.body.append(root)
  const clicks: Event[] = []
  // Keeps the elements at hand, so the changes need no search in the document.
  const parts: { button: HTMLElement; field: HTMLInputElement; toggle: HTMLInputElement }[] = []
  const shown = timed(() => {
    for (const _ of rows) {
      const [row, button, field, toggle] = [
        document.createElement('div'),
        document.createElement('button'),
        document.createElement('input'),
        document.createElement('input'),
      ]
      button.textContent = 'Aggiungi'
      field.value = 'Margherita'
      toggle.type = 'checkbox'
      toggle.checked = true
      // Each part gets a listener of its own, so the plain rows also carry the cost of answering
      // clicks.
      for (const part of [button, field, toggle])
        part.addEventListener('click', (event) => clicks.push(event))
      row.append(button, field, toggle)
      // The root is already in the document, but nothing in the loop asks for a position, so the
      // layout can wait until the end.
      root.append(row)
      parts.push({ button, field, toggle })
    }
  })
  const changed = timed(() => {
    for (const [row, { button, field, toggle }] of parts.entries()) {
      button.textContent = `Togli ${row}`
      field.value = `Diavola ${row}`
      toggle.checked = false
    }
  })
  root.remove()
  return { shown, changed }
}

/** With the layout, which people wait for, too. */
function timed(work: () => void): number {
  // Counts synchronous work only; whatever the work puts off until later falls outside the time.
  const start = performance.now()
  work()
  // Asking for a position forces the browser to lay out the page now. Otherwise it could do so
  // after the clock has stopped.
  document.body.getBoundingClientRect()
  return performance.now() - start
}
