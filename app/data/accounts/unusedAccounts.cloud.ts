// Removes customers who have never ordered anything and don't come back. A stranger can register any number of them.

import { inBackground, joinIfThere, op, set, source, tableOf, value } from '../../../runtime'
import type { Database, QueryToken, Session } from '../../../runtime'
import * as accounts from '../../tables/accountTables'
import { dbVyk } from '../../tables/dbVyk'
import { Carrello, Ordine, PuntoOrdine } from '../../tables/orderTables'
import { Coupon } from '../../tables/promotionTables'
import { vlRuolo } from '../../valueLists/app'
import type { Utente } from './utente'

const DAY = 24 * 3_600_000
const AT_ONCE = 500

/** Notes once a day that somebody uses the login. Nobody waits for it. */
export function noteUse(session: Session, { Codice, UltimoAccesso }: Utente): void {
  const now = new Date()
  if (!session.servesPhone || (UltimoAccesso && now.getTime() - UltimoAccesso.getTime() < DAY)) return
  inBackground(session, () =>
    dbVyk(session).write({
      type: 'u',
      table: accounts.Utente.name,
      select: [set('UltimoAccesso', value(now))],
      where: [op('=', source(accounts.Utente).Codice, value(Codice))],
    }),
  )
}

/** `since`: whoever has used the app after that stays. */
export async function removeUnusedAccounts(database: Database, since: QueryToken): Promise<void> {
  let found: number
  do found = await removeSome(database, since)
  while (found === AT_ONCE)
}

/** Gives the number of accounts that were found. */
async function removeSome(database: Database, since: QueryToken): Promise<number> {
  const unused = await findUnused(database, since)
  if (unused.length === 0) return 0
  await database.transaction(async () => {
    const user = source(accounts.Utente)
    // Somebody may have come back at this moment. From here on he waits, and then finds no login.
    const gone = await database.rows({
      select: [user.Codice, user.IDCodice],
      from: [tableOf(user)],
      where: [op('in', user.Codice, value(unused)), op('<', user.UltimoAccesso, since)],
      locked: true,
    })
    const [logins, profiles] = [gone.map(({ Codice }) => Codice), gone.map(({ IDCodice }) => IDCodice)]
    for (const [{ name: table }, column, keys] of [
      [Carrello, source(Carrello).IDUtente, logins],
      // The devices of the login go with it.
      [accounts.Utente, user.Codice, logins],
      [accounts.Cliente, source(accounts.Cliente).Codice, profiles],
    ] as const)
      await database.write({ type: 'd', table, where: [op('in', column, value(keys))] })
  })
  return unused.length
}

/** Customers without an order, points, a coupon of their own or a stored card. */
async function findUnused(database: Database, since: QueryToken): Promise<unknown[]> {
  const user = source(accounts.Utente, 'U')
  const profile = source(accounts.Cliente, 'P')
  const [order, points, coupon] = [source(Ordine, 'O'), source(PuntoOrdine, 'PO'), source(Coupon, 'C')]
  const rows = await database.rows({
    select: [user.Codice],
    from: [
      tableOf(user),
      joinIfThere(profile, profile.Codice, user.IDCodice),
      joinIfThere(order, order.IDUtente, user.Codice),
      joinIfThere(points, points.IDUtente, user.Codice),
      joinIfThere(coupon, coupon.IDUtente, user.Codice),
    ],
    where: [
      op('=', user.Ruolo, value(vlRuolo.Cliente)),
      op('<', user.UltimoAccesso, since),
      op('is null', profile.StripeCardID),
      ...[order, points, coupon].map(({ Codice }) => op('is null', Codice)),
    ],
    top: value(AT_ONCE),
  })
  return rows.map(({ Codice }) => Codice)
}
