// The elements of a list pass from record to record when it is sorted or loaded. Until a page hears of that, its user still
// sees the earlier record, and means that one. So the passes of a session are counted in turns, and each event names the turn
// that its page shows.

import { REMEMBERED_TURNS } from '../../common/protocol'
import type { ClientCommand } from '../../common/protocol'
import { nextTurn } from '../../common/turns'
import type { Session } from './session'
import type { RemElem } from './remElem'

/** A record that an element has shown. */
export interface EarlierRecord {
  /** The turn in which pages get the next one. Infinity until its values are there. */
  until: number
  /** What shows the record now in the place of this part of the element. */
  find(part: RemElem): RemElem | undefined
}

export class RecordTurns {
  /** The last turn that has begun. */
  private last = 0
  /** The turn whose values have been handed over. */
  private handedOver = 0
  /** The turn that pages know. */
  private told = 0

  constructor(private readonly session: Session) {}

  /** The turn in which pages get what is being shown now. */
  present(): number {
    if (this.last === this.handedOver) {
      this.last++
      nextTurn(() => {
        this.handedOver = this.last
        // It leaves with the values, even if none of them differs.
        this.session.sendCommands([])
      })
    }
    return this.last
  }

  /** What pages have to hear after the commands that are about to leave. */
  takeNew(): ClientCommand | undefined {
    if (this.told === this.handedOver) return undefined
    this.told = this.handedOver
    return this.command()
  }

  /** Tells a page which turn it shows. */
  command(): ClientCommand {
    return { id: 'recordTurn', cnt: this.told }
  }
}

/** The element shows another record from now on. `find`: see `EarlierRecord`. */
export function passToRecord(element: RemElem, find: EarlierRecord['find']): void {
  const records = (element.earlierRecords ??= [])
  // Nobody has seen the former one.
  if (records.at(-1)?.until === Infinity) return
  records.push({ until: Infinity, find })
  // Whoever has seen one that is forgotten can't be understood any more.
  if (records.length > REMEMBERED_TURNS)
    records.splice(0, 2, { until: records[1]!.until, find: () => undefined })
}

/** Must be called when the element has got the values of its record. */
export function showRecord({ earlierRecords, app }: RemElem): void {
  const former = earlierRecords?.at(-1)
  if (former?.until === Infinity) former.until = app.recordTurns.present()
}

/** What has now the record that a page showed here in that turn. */
export function findSeen(element: RemElem, turn: number): RemElem | undefined {
  for (let node: RemElem['parent'] = element; node; node = node.parent) {
    const seen = node.isView() ? undefined : node.earlierRecords?.find(({ until }) => turn < until)
    if (seen) return seen.find(element)
  }
  return element
}
