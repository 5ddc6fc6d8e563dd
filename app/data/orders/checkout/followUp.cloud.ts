// What happens after an order is stored: the money is taken, and everybody is told. All of it can be repeated. The
// sweep does that when a process was lost or a service didn't answer.

import { turnEnded } from '../../../../common/turns'
import { inBackground } from '../../../../runtime'
import type { Application, Session } from '../../../../runtime'
import { inOwnSession } from '../../../../runtime/cloud'
import { dbVyk } from '../../../tables/dbVyk'
import * as tables from '../../../tables/orderTables'
import { toCents } from '../../../library/money'
import { actFor } from '../../../session/identity.cloud'
import { vlTipoLog } from '../../../valueLists/app'
import { Cliente } from '../../accounts/cliente'
import { Utente } from '../../accounts/utente'
import { patiently } from '../../base/patiently.cloud'
import { writeColumns } from '../../base/writeColumns.cloud'
import { scriviLog, scriviLogApp } from '../../tenants/scriviLog.cloud'
import { tellEverybody } from '../notices/newOrder.cloud'
import { sendAll } from '../notices/sendAll.cloud'
import { reportUntakenMoney } from '../notices/mail.cloud'
import { Ordine } from '../ordine'
import { openCardService, takeMoney } from '../payment/payments.cloud'
import { isUnpaid } from '../orderState'

/** Starts this without waiting for it. It goes on even when the customer's phone has left. */
export function startFollowUp(application: Application, Codice: string): void {
  inBackground({ id: Codice, application }, async () => {
    // The customer's answer leaves first.
    await turnEnded()
    await inOwnSession(application, (session) => followUp(session, Codice))
  })
}

export async function followUp(session: Session, Codice: string): Promise<void> {
  const database = dbVyk(session)
  const isDone = await database.exclusively(`seguiti di ${Codice}`, async (isHeld) => {
    // The sweep may see an order before the disk has it. When this transaction has ended, the order can't get lost any more.
    const ordine = await database.transaction(() => openForCustomer(session, Codice))
    if (!ordine) return true
    // The money is reserved already. So the shop is told even when the card service doesn't answer.
    if (isUnpaid(ordine)) await takeMoneyOf(session, ordine)
    // That may take long. If the lock was lost meanwhile, another process may be telling everybody.
    if (!isHeld()) return false
    await tellEverybody(session, ordine, isHeld)
    // What was left to that process may still have to be done.
    return isHeld()
  })
  if (!isDone) await patiently(session, () => followUp(session, Codice))
}

/** Loads the order. From now on the session acts for its customer. Null when he has deleted his account. */
export async function openForCustomer(session: Session, Codice: string): Promise<Ordine | null> {
  const ordine = await Ordine.loadByKey(session, { Codice })
  const utente = ordine && (await Utente.loadByKey(session, { Codice: ordine.IDUtente }))
  if (!utente) return null
  await actFor(session, utente)
  return ordine
}

/** When nobody can tell whether the money was taken, this stays open for the sweep. */
async function takeMoneyOf(session: Session, ordine: Ordine): Promise<void> {
  const { Codice, Numero, CodCliente } = ordine
  const cliente = await Cliente.loadByKey(session, { Codice: CodCliente })
  const stripe = openCardService(session, session.appAttiva)
  const amount = toCents(ordine.Totale)
  const customer = cliente?.StripeCustomerID ?? ''
  const esito = await takeMoney(stripe, customer, Codice ?? '', amount, `Ordine #${Numero}`)
  if (!esito) return
  const payment = { EsitoPagBool: esito.EsitoBool, EsitoPagTesto: esito.Testo }
  Object.assign(ordine, payment)
  if (esito.EsitoBool) await scriviLogApp(session, `incassa ordine #${Numero}`, 'succeeded')
  else {
    await scriviLog(session, vlTipoLog.Library, `ERR-incassa ordine #${Numero}`, esito.Testo)
    await sendAll(session, ordine, [() => reportUntakenMoney(session, ordine)])
  }
  // The sweep goes on with orders without an outcome, so this comes last.
  await writeColumns(session, tables.Ordine, Codice, payment)
}
