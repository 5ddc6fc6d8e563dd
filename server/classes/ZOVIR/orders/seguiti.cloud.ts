// What follows an order that is stored: the money is taken, and everybody is told. All of it may be done again: the sweep
// does so for what a lost process, or a silent service, has left open.

import type { Application, Session } from '../../../runtime'
import { inBackground } from '../../../session/inBackground'
import { inOwnSession } from '../../../session/serverSessions'
import { dbVyk } from '../../DBVyk/dbVyk'
import * as tables from '../../DBVyk/orderTables'
import { actFor } from '../../session/identity.cloud'
import { vlTipoLog } from '../../valueLists/app'
import { Cliente } from '../accounts/cliente'
import { Utente } from '../accounts/utente'
import { scriviColonne } from '../scriviColonne.cloud'
import { scriviLog, scriviLogApp } from '../tenants/scriviLog.cloud'
import { avvisa } from './avvisi.cloud'
import { avvisaTutti } from './avvisi/avvisaTutti.cloud'
import { segnalaMancatoIncasso } from './avvisi/mail.cloud'
import { Ordine } from './ordine'
import { apriCarte, incassa } from './pagamento.cloud'
import { isDaIncassare } from './statoOrdine'

/** Nobody waits for it, and it goes on when the customer's phone has left. */
export function concludiOrdine(application: Application, Codice: string): void {
  inBackground({ id: Codice, application }, () =>
    inOwnSession(application, (session) => seguiOrdine(session, Codice)),
  )
}

export async function seguiOrdine(session: Session, Codice: string): Promise<void> {
  await dbVyk(session).exclusively(`seguiti di ${Codice}`, async () => {
    const ordine = await apriPerCliente(session, Codice)
    if (!ordine) return
    // The money is reserved: a card service that doesn't answer keeps no supper waiting.
    if (isDaIncassare(ordine)) await incassaOrdine(session, ordine)
    await avvisa(session, ordine)
  })
}

/** The order, for whose customer the session acts from now on. Null when he has left. */
export async function apriPerCliente(session: Session, Codice: string): Promise<Ordine | null> {
  const ordine = await Ordine.loadByKey(session, { Codice })
  const utente = ordine && (await Utente.loadByKey(session, { Codice: ordine.IDUtente }))
  if (!utente) return null
  await actFor(session, utente)
  return ordine
}

/** Leaves it open while nobody can tell whether the money came. */
async function incassaOrdine(session: Session, ordine: Ordine): Promise<void> {
  const { Codice, Numero, CodCliente } = ordine
  const cliente = await Cliente.loadByKey(session, { Codice: CodCliente })
  const stripe = apriCarte(session.application, session.appAttiva)
  const esito = await incassa(stripe, cliente?.StripeCustomerID ?? '', Codice ?? '', `Ordine #${Numero}`)
  if (!esito) return
  const pagamento = { EsitoPagBool: esito.EsitoBool, EsitoPagTesto: esito.Testo }
  Object.assign(ordine, pagamento)
  await scriviColonne(session, tables.Ordine, Codice, pagamento)
  if (esito.EsitoBool) return scriviLogApp(session, `incassa ordine #${Numero}`, 'succeeded')
  await scriviLog(session, vlTipoLog.Library, `ERR-incassa ordine #${Numero}`, esito.Testo)
  await avvisaTutti(session, ordine, [() => segnalaMancatoIncasso(session, ordine)])
}
