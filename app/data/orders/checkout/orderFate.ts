// Says what has become of an order whose customer has lost his line. He asks why it failed, and the operations alone don't say
// what his phone has missed.

import { plainText } from '../../../../common/texts'
import type { LostWork, TraceItem } from '../../../../runtime/cloud'

const TOTALS = /\bOrdine\.calcolaTotali$/
const SENT = /\bOrdine\.inviaOrdine$/
/** The phone has asked whether an order without an answer was placed. */
const ASKED = /\bOrdine\.cercaInviato$/
const NUMBER = /^Ordine (#\S+)$/
const NESSUN_ORDINE = 'Aveva visto il totale, ma poi non è arrivato nessun ordine'

/** Whoever has only looked at the total may have changed his mind. */
export const lostOrders: LostWork = {
  matters: (operation) => SENT.test(operation),
  fateOf(items) {
    const sentence = fateOfOrder(items)
    return sentence === undefined ? undefined : { sentence, isProblem: sentence !== NESSUN_ORDINE }
  },
}

function fateOfOrder(items: readonly TraceItem[]): string | undefined {
  let fate: string | undefined
  let number = ''
  for (const { kind, msg } of items.toSorted((one, other) => one.timeStamp - other.timeStamp)) {
    const [name = '', outcome] = [msg].flat().map((value) => plainText(value ?? ''))
    number = NUMBER.exec(name)?.[1] ?? number
    if (kind !== 'operation') continue
    if (TOTALS.test(name) && outcome === 'done') fate = NESSUN_ORDINE
    else if (ASKED.test(name) && outcome === 'done') fate = undefined
    else if (SENT.test(name)) fate = fateOfSent(outcome, number)
  }
  return fate
}

function fateOfSent(outcome: string | undefined, number: string): string | undefined {
  if (outcome === 'begun') return 'Il suo ordine era ancora in corso'
  if (outcome === 'late') return 'Il suo ordine non è stato registrato'
  if (outcome !== 'unheard') return undefined
  return number
    ? `Il suo ordine ${number} è registrato, ma il telefono non lo sa`
    : 'Il suo ordine è stato rifiutato, ma il telefono non lo sa'
}
