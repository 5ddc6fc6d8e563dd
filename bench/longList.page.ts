// The code of the benchmark of long lists that runs in the page.

import type { DataMap } from '../runtime/dataMaps/dataMap'
import { box, screenOf } from '../runtime/view/design'
import { PhoneBook, phoneBook } from '../test/support/phoneBook'
import { openPage, until } from './wholePage'

/** Pixels a second at the beginning of each flick, which is as fast as a finger gets. */
const SPEED = 8000
/** The part of the speed that is left after a millisecond. */
const FRICTION = 0.998
const FLICKS = 6

class People extends screenOf('People', {
  list: box({
    style: { height: '700px' },
    children: { person: box({ style: { height: '48px' }, children: { who: box(), phone: box() } }) },
  }),
}) {
  people!: DataMap

  override onBuild(): void {
    const { person } = this.list
    this.people = this.addPart(new PhoneBook(this, { name: 'people', ...phoneBook }))
    this.people.onBind = () => {
      this.people.template = person
      this.people.linkElementToColumn('Nome', person.who)
      this.people.linkElementToColumn('Telefono', person.phone)
    }
  }
}

export interface Flicks {
  /** Milliseconds in which a part of the list was empty, for each time. */
  blanks: number[]
  slowestFrame: number
  /** How many rows have passed by. */
  rows: number
}

export async function flick(): Promise<Flicks> {
  const { session, client } = openPage()
  const view = session.show(People)
  const list = await until(() => document.getElementById(view.list.id)).then((found) => found!)
  client.mainFrame.appStarted = true
  await view.people.load()
  await until(() => list.querySelectorAll('.window-row').length > 15 && isFull(list))
  const result: Flicks = { blanks: [0], slowestFrame: 0, rows: 0 }
  let last = await frame()
  let blankSince: number | undefined
  for (let flicks = 0; flicks < FLICKS; flicks++)
    for (let speed = SPEED; speed > 50;) {
      const now = await frame()
      const passed = now - last
      last = now
      result.slowestFrame = Math.max(result.slowestFrame, passed)
      if (isFull(list)) blankSince = undefined
      else result.blanks.push(now - (blankSince ??= now - passed))
      const moved = (speed * passed) / 1000
      list.scrollTop += moved
      result.rows += moved / 48
      speed *= FRICTION ** passed
    }
  await view.close()
  client.root.remove()
  return result
}

/** The time when the page has painted what stands in it. */
function frame(): Promise<number> {
  return new Promise((resolve) =>
    requestAnimationFrame(() => {
      const { port1, port2 } = new MessageChannel()
      port1.onmessage = () => resolve(performance.now())
      port2.postMessage(null)
    }),
  )
}

/** Whether rows cover everything that is seen of the list. */
function isFull(list: HTMLElement): boolean {
  const { top, bottom } = list.getBoundingClientRect()
  const rows = Array.from(list.querySelectorAll('.window-row'), (row) => row.getBoundingClientRect())
  const seen = rows.filter((row) => row.bottom > top && row.top < bottom && row.height > 0)
  const covered = seen.reduce((sum, row) => sum + Math.min(row.bottom, bottom) - Math.max(row.top, top), 0)
  return covered > bottom - top - 1
}
