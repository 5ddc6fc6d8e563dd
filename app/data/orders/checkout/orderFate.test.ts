/*
 * Checks which sentence `lostOrders` finds for a customer who lost his line. Each case lists trace
 * items in the order in which they happened, with a part of the expected sentence, or undefined
 * when there is nothing to tell.
 */
import { expect, test } from 'vitest'
import type { TraceItem } from '../../../../runtime/cloud'
import { lostOrders } from './orderFate'

const operation = (name: string, outcome = 'done'): Partial<TraceItem> => ({
  kind: 'operation',
  msg: [`ZOVIR.Ordine.${name}`, outcome, '9 ms'],
})
/**
 * The number comes from a message that is no operation, so `stored` needs no `kind`.
 */
const [totals, stored] = [operation('calcolaTotali'), { msg: ['Ordine #26000001'] }]

test.each<[when: string, items: Partial<TraceItem>[], fate: string | undefined]>([
  ['before his order arrived', [totals], 'non è arrivato nessun ordine'],
  ['while it waited', [totals, operation('inviaOrdine', 'late')], 'non è stato registrato'],
  ['while it was stored', [totals, stored, operation('inviaOrdine', 'unheard')], '#26000001 è registrato'],
  ['while it was refused', [totals, operation('inviaOrdine', 'unheard')], 'è stato rifiutato'],
  ['while it still went on', [totals, operation('inviaOrdine', 'begun')], 'ancora in corso'],
  ['after its answer', [totals, stored, operation('inviaOrdine')], undefined],
  [
    'and came back to ask',
    [totals, stored, operation('inviaOrdine', 'unheard'), operation('cercaInviato')],
    undefined,
  ],
  ['without an order', [operation('leggi')], undefined],
])('a customer lost his line %s', (_when, items, fate) => {
  // The items have no `timeStamp`. Their differences are NaN, which sorting takes as equal, so
  // they stay in the listed order.
  const found = lostOrders.fateOf(items as TraceItem[])?.sentence
  if (fate) expect(found).toContain(fate)
  else expect(found).toBeUndefined()
})
