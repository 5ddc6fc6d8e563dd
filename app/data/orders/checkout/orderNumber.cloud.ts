// Gives orders their numbers, such as "26000057". For each tenant and year they have no gaps.

import { plainText } from '../../../../common/texts'
import { fn, op, set, source, sql, subquery, tableOf, value } from '../../../../runtime'
import type { QueryToken, Session } from '../../../../runtime'
import { dbVyk } from '../../../tables/dbVyk'
import * as tables from '../../../tables/orderTables'
import { formatData } from '../../../library/dates'
import type { Ordine } from '../ordine'

/** Must be the last step of the order's transaction. Until it ends, no other order of the tenant can get a number. */
export async function numberOrder(session: Session, { IDApp, Codice }: Ordine): Promise<string> {
  const database = dbVyk(session)
  const ordine = source(tables.Ordine)
  // One statement reads the last number and writes the next one. It leaves together with that for the lock, since the
  // others wait meanwhile.
  const [, [numerato]] = await Promise.all([
    database.lock(`numeri ${IDApp}`),
    database.update({
      table: tables.Ordine.name,
      select: [set('Numero', nextNumber(IDApp, formatData(Date.now(), 'YY')))],
      where: [op('=', ordine.Codice, value(Codice))],
      returning: [ordine.Numero],
    }),
  ])
  return plainText(numerato!.Numero)
}

function nextNumber(IDApp: string | null, year: string): QueryToken {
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
