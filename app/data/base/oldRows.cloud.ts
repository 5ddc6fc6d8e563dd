// Removes rows that nobody needs any more. Strangers can cause them, so they may not stay for ever.

import { setTimeout as delay } from 'node:timers/promises'
import { op, source, value } from '../../../runtime'
import type { QueryObject, Session } from '../../../runtime'
import * as accounts from '../../tables/accountTables'
import * as tables from '../../tables/orderTables'
import { dbVyk } from '../../tables/dbVyk'
import { LogTable } from '../../tables/tenantTables'
import { vlTipoCarrello } from '../../valueLists/app'
import { removeUnusedAccounts } from '../accounts/unusedAccounts.cloud'

const HOUR = 3_600_000
const DAY = 24 * HOUR
/** Less than a day, because some servers start anew each night. */
const PAUSE = 20 * HOUR
/** People ask within days why an order or a message hasn't arrived. */
const DIARY_DAYS = 90
/** By then the phone has forgotten its guest, or the prices have changed. */
const CART_DAYS = 90
/** Some come only once a year, for the holidays. */
const UNUSED_DAYS = 400

/** Runs for as long as the session lives. */
export async function keepClean(session: Session): Promise<void> {
  for (;;) {
    // A machine may start with its clock years ahead. Until that is put right, everything looks old.
    await delay(PAUSE, undefined, { ref: false })
    if (!session.application.sessionMap.has(session.id)) return
    try {
      await removeOldRows(session)
    } catch (error) {
      session.application.log('WARN', `Old rows stay: ${String(error)}`, 'housekeeping')
    }
  }
}

export async function removeOldRows(session: Session): Promise<void> {
  const [carrello, log, phone] = [source(tables.Carrello), source(LogTable), source(accounts.Dispositivo)]
  const before = (days: number) => value(new Date(Date.now() - days * DAY))
  const old: QueryObject[] = [
    {
      table: tables.Carrello.name,
      where: [
        op('=', carrello.Tipo, value(vlTipoCarrello.Ospite)),
        op('<', carrello.DataCreazione, before(CART_DAYS)),
      ],
    },
    // A customer's cart goes with him, but whoever has ordered once stays for good.
    { table: tables.Carrello.name, where: [op('<', carrello.DataCreazione, before(UNUSED_DAYS))] },
    { table: LogTable.name, where: [op('<', log.DataCreazione, before(DIARY_DAYS))] },
    // Push services have forgotten such a phone, too.
    {
      table: accounts.Dispositivo.name,
      where: [op('<', phone.DataUltimaAttivazione, before(UNUSED_DAYS))],
    },
  ]
  const database = dbVyk(session)
  for (const rows of old) await database.write({ type: 'd', ...rows })
  await removeUnusedAccounts(database, before(UNUSED_DAYS))
}
