// Sends a push campaign to the devices of its town, and shows it to people who open the message. The back office starts
// it.

import { cloudPart, columnsIn, op, source, subquery, tableOf, value } from '../../../runtime'
import type { Collection, QueryToken, Session } from '../../../runtime'
import { Carrello } from '../../tables/orderTables'
import * as tables from '../../tables/promotionTables'
import { dispositivo, tokensWhere } from '../../push/recipients.cloud'
import { editionOf, sendPush } from '../../push/sendPush.cloud'
import { vlDestinatarioNotifica } from '../../valueLists/app'
import { readKey } from '../../library/sent'
import { loadSelected, narrowed, select } from '../base/queries'
import { writeColumns } from '../base/writeColumns.cloud'
import { Dispositivo } from '../accounts/dispositivo'
import { Appl } from '../tenants/appl'
import { Notifica, NotificaLingua, VNotifica } from './notifica'

/** Apple's devices show nothing without a text. */
const NO_TEXT = '...'

const carrello = source(Carrello)
const hasCart = op(
  'in',
  dispositivo.IDUtente,
  subquery({ type: 's', select: [carrello.IDUtente], from: [tableOf(carrello)] }),
)

/** The conditions for the users that a campaign reaches, by `vlDestinatarioNotifica`. */
const DESTINATARI: ReadonlyMap<number, QueryToken[]> = new Map([
  [vlDestinatarioNotifica.Tutti, []],
  [vlDestinatarioNotifica.Loggati, [op('is not null', dispositivo.IDUtente)]],
  [vlDestinatarioNotifica.Carrello, [hasCart]],
])

export const vNotifica = cloudPart(VNotifica, {
  call: { apri: { by: 'everybody', run: (session, codice) => openNotice(session, readKey(codice)) } },
})

async function openNotice(session: Session, Codice: string): Promise<VNotifica | null> {
  const { utente, appAttiva } = session
  for (const language of [utente?.IDLinguaApp, appAttiva?.IDLinguaDefault]) {
    const { master, query } = VNotifica.viewQuery(language ?? '')
    const where = [op('=', master.Codice, value(Codice)), op('=', master.IDApp, value(appAttiva?.Codice))]
    const [campagna] = await loadSelected(session, VNotifica, narrowed(query, { where }))
    if (campagna) return campagna
  }
  return null
}

/**
 * Sends the campaign in the town's language. Without a text in that language nothing is sent. `testToken`: only this
 * device gets it.
 */
export async function generaNotifica(session: Session, Codice: string, testToken?: string): Promise<void> {
  const campagna = await Notifica.loadByKey(session, { Codice })
  const app = campagna && (await Appl.loadByKey(session, { Codice: campagna.IDApp }))
  if (!app) throw new Error(`There is no campaign ${Codice}, or it has no town`)
  const [testo] = await NotificaLingua.loadCollection(session, {
    IDNotifica: Codice,
    IDLingua: app.IDLinguaDefault,
  })
  if (!testo) return
  const [title, body] = [testo.Titolo ?? '', testo.Descrizione ?? '']
  const payload = {
    id: Codice,
    title,
    body,
    tipoNotifica: campagna.Tipo,
    linkNotifica: campagna.Link,
    ...(testo.Immagine ? { imgNotifica: testo.Immagine } : {}),
  }
  const tokens = testToken ? [testToken] : await tokensFor(session, campagna)
  await sendPush(session, editionOf(app), { title, body: body || NO_TEXT, payload }, tokens)
  await writeColumns(session, tables.Notifica, Codice, { DataInviata: new Date(), Inviata: true })
}

async function tokensFor(session: Session, { IDApp, Destinatario }: Notifica): Promise<string[]> {
  const conditions = DESTINATARI.get(Destinatario ?? 0)
  return conditions ? tokensWhere(session, op('=', dispositivo.IDApp, value(IDApp)), ...conditions) : []
}

/** The devices of users who have something in their cart. */
export function getDisposiviCarrello(session: Session, codApp: string): Promise<Collection<Dispositivo>> {
  return loadSelected(
    session,
    Dispositivo,
    select({
      select: columnsIn(dispositivo),
      from: [tableOf(dispositivo)],
      where: [op('=', dispositivo.IDApp, value(codApp)), hasCart],
    }),
  )
}
