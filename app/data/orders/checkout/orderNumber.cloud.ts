// Gives orders their numbers, such as "26000057". For each tenant and year they have no gaps.

import { plainText } from '../../../../common/texts'
import { as, fn, op, set, source, sql, subquery, tableOf, value } from '../../../../runtime'
import type { LockedStatement, QueryToken, SavePhase } from '../../../../runtime'
import { dbVyk } from '../../../tables/dbVyk'
import * as tables from '../../../tables/orderTables'
import { formatData } from '../../../library/dates'
import type { Ordine } from '../ordine'
import { NUMBERED_LATER } from './composeOrder'

/**
 * The last step of the order's transaction. Until it ends, no other order of the tenant can get a number. One statement reads
 * the last number and writes the next one. `onRows`: gets the order's key with its number.
 */
export function numbering({ IDApp, Codice }: Ordine, onRows: LockedStatement['onRows']): LockedStatement {
  const ordine = source(tables.Ordine)
  return {
    lock: lockOf(IDApp),
    statement: {
      type: 'u',
      table: tables.Ordine.name,
      select: [set('Numero', nextNumber(IDApp))],
      where: [op('=', ordine.Codice, value(Codice))],
      returning: [ordine.Codice, ordine.Numero],
    },
    onRows,
  }
}

/** Numbers an order that a back office saves by itself. */
export async function numberSaved(ordine: Ordine, phase: SavePhase): Promise<void> {
  const { app: session, IDApp, Numero, inserted, deleted } = ordine
  if (phase !== 'beforeSave' || !inserted || deleted || Numero === NUMBERED_LATER) return
  const database = dbVyk(session)
  await database.lock(lockOf(IDApp))
  const [row] = await database.rows({ select: [as(nextNumber(IDApp), 'Numero')] })
  ordine.Numero = plainText(row?.Numero)
}

function lockOf(IDApp: string | null): string {
  return `numeri ${IDApp}`
}

function nextNumber(IDApp: string | null): QueryToken {
  const year = formatData(Date.now(), 'YY')
  const altro = source(tables.Ordine, 'A')
  const ultimo = subquery({
    type: 's',
    select: [fn('max', altro.Numero)],
    from: [tableOf(altro)],
    where: [op('=', altro.IDApp, value(IDApp)), op('like', altro.Numero, value(`${year}%`))],
  })
  // Numbers are texts. `trunc` reads them as numbers.
  const numero = fn('trunc', fn('coalesce', ultimo, value(`${year}000000`)), sql(0))
  return fn('exactText', op('+', numero, sql(1)))
}
