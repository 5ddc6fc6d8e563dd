// The code of the list benchmark that runs in the page.

import { DataMap } from '../runtime/dataMaps/dataMap'
import { box, button, input, screenOf } from '../runtime/view/design'
import { openPage, until } from './wholePage'

/** Milliseconds between two taps. */
const TAP_INTERVAL = 25

class Shops extends screenOf('Shops', {
  page: box({
    children: {
      tap: button({ innerText: 'tap' }),
      answer: box(),
      list: box({
        children: {
          row: box({
            layout: 'horizontal',
            children: {
              title: box(),
              price: box(),
              quantity: input({ type: 'number' }),
              add: button({ innerText: '+' }),
            },
          }),
        },
      }),
    },
  }),
}) {
  rows!: DataMap

  override onBuild(): void {
    const { tap, answer, list } = this.page
    let taps = 0
    tap.onClick = () => (answer.innerText = String(++taps))
    this.rows = this.addPart(new DataMap(this, { name: 'rows' }))
    this.rows.schema = { p: ['Nome', 'Prezzo', 'Pezzi'].map((name) => ({ name, datatype: 'vc' as const })) }
    this.rows.onBind = () => {
      this.rows.template = list.row
      this.rows.linkElementToColumn('Nome', list.row.title)
      this.rows.linkElementToColumn('Prezzo', list.row.price)
      this.rows.linkElementToColumn('Pezzi', list.row.quantity)
    }
    this.rows.onRowComposition = (row, element: typeof list.row) => {
      element.add.onClick = () => row.setValue('Pezzi', '1')
    }
  }
}

export interface Composition {
  /** Milliseconds from each tap to its answer on the page. */
  answers: number[]
  /** Milliseconds until all rows stood on the page. */
  total: number
}

export async function compose(count: number): Promise<Composition> {
  const { session, client } = openPage()
  const view = session.show(Shops)
  const node = (id: string): Promise<HTMLElement> =>
    until(() => document.getElementById(id)).then((found) => found!)
  const tap = await node(view.page.tap.id)
  const answer = await node(view.page.answer.id)
  const list = await node(view.page.list.id)
  client.mainFrame.appStarted = true

  const answers: number[] = []
  const planned: number[] = []
  const start = performance.now()
  const observer = new MutationObserver(() => {
    // One change can answer several taps. `textContent` is read because `innerText` would lay out the whole list.
    while (answers.length < Number(answer.textContent))
      answers.push(performance.now() - planned[answers.length]!)
  })
  observer.observe(answer, { childList: true, characterData: true, subtree: true })
  for (let i = 0; i < count; i++)
    view.rows.add({ Nome: `Prodotto ${i}`, Prezzo: `${i},50 €`, Pezzi: String(i % 3) })
  // A tap counts from the time when it was due, even if the page was too busy to take it then.
  const timer = setInterval(() => {
    while (start + (planned.length + 1) * TAP_INTERVAL <= performance.now()) {
      planned.push(start + (planned.length + 1) * TAP_INTERVAL)
      tap.click()
    }
  }, 1)
  await until(() => list.childElementCount === count)
  const total = performance.now() - start
  clearInterval(timer)
  await until(() => answers.length === planned.length)
  await view.close()
  client.root.remove()
  return { answers, total }
}
