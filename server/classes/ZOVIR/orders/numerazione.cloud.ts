// Gives orders their numbers, such as "26000057". For each tenant and year they have no gaps.

import { plainText } from '../../../../common/texts'
import { as, fn, op, source, tableOf, value } from '../../../runtime'
import type { Session } from '../../../runtime'
import { dbVyk } from '../../DBVyk/dbVyk'
import * as tables from '../../DBVyk/orderTables'
import { formatData } from '../../library/dates'
import { pad } from '../../library/numbers'
import { scriviColonne } from '../scriviColonne.cloud'
import type { Ordine } from './ordine'

const DIGITS = 6

/** Must be the last step of the order's transaction. Until it ends, no other order of the tenant can get a number. */
export async function numera(session: Session, ordine: Ordine): Promise<string> {
  const { IDApp, Codice } = ordine
  await dbVyk(session).lock(`numeri ${IDApp}`)
  const year = formatData(Date.now(), 'YY')
  const numero = year + pad((await ultimo(session, IDApp, year)) + 1, DIGITS)
  await scriviColonne(session, tables.Ordine, Codice, { Numero: numero })
  return numero
}

async function ultimo(session: Session, IDApp: string | null, year: string): Promise<number> {
  const ordine = source(tables.Ordine)
  const rows = await dbVyk(session).rows({
    select: [as(fn('max', ordine.Numero), 'nMax')],
    from: [tableOf(ordine)],
    where: [op('=', ordine.IDApp, value(IDApp)), op('like', ordine.Numero, value(`${year}%`))],
  })
  const found = rows[0]?.nMax
  return found ? Number(plainText(found).slice(year.length)) : 0
}
