// The push messages about an order. They go to the merchants of its shop, and to a customer whose reservation was
// answered.

import { join, op, source, subquery, tableOf, translatorOf, value } from '../../../../runtime'
import type { QueryToken, Session } from '../../../../runtime'
import * as accounts from '../../../tables/accountTables'
import * as tables from '../../../tables/orderTables'
import { inItalian } from '../../../library/translation'
import { dispositivo, tokensWhere } from '../../../push/recipients.cloud'
import { editionOf, sendPush, MERCHANT } from '../../../push/sendPush.cloud'
import { patiently } from '../../base/patiently.cloud'
import { writeColumns } from '../../base/writeColumns.cloud'
import { ESITO, TUA_PRENOTAZIONE } from './answerTexts'
import type { Dossier, ShopPart } from './dossier.cloud'

const ORDINE = {
  avviso: { id: 'f/djN7vDrBz54AdXCOA/Tw==', t: 'Nuovo ordine #@numero ricevuto' },
  title: { id: 'ORNyf3kl1T30Koo4hclxxg==', t: 'Nuovo ordine!' },
  body: { id: 'UFJR8MAre2Qn7cEHzYdShQ==', t: 'Hai ricevuto un nuovo ordine #@numero!' },
}
const PRENOTAZIONE = {
  avviso: { id: 'cq6SY4Uow8iEVsvpfUzlHw==', t: 'Nuova prenotazione #@numero ricevuto' },
  title: { id: '+1TlwapK5123jepH4B+86g==', t: 'Nuova prenotazione!' },
  body: { id: 'IztrVtlFlBdnzsx1Yovv0w==', t: 'Hai ricevuto una nuova prenotazione #@numero!' },
}

export async function pushToMerchants(
  session: Session,
  { app, ordine }: Dossier,
  { parte }: ShopPart,
): Promise<void> {
  // Nothing is stored about push messages. But the mail is sent after them: once it has an outcome, they have been
  // sent.
  if (parte.EsitoMail !== null) return
  const { avviso, title, body } = parte.Prenotazione ? PRENOTAZIONE : ORDINE
  const numero = { numero: ordine.Numero }
  const notifica = {
    title: 'Zentaro Merchant',
    body: inItalian(avviso, numero),
    payload: { id: ordine.Codice, title: inItalian(title), body: inItalian(body, numero) },
  }
  // Merchants sign in to the app of their town. Some may still have the one that was made for merchants.
  const editions = [
    ['<>', editionOf(app)],
    ['=', MERCHANT],
  ] as const
  await Promise.all(
    editions.map(async ([operator, edition]) => {
      const isOfEdition = op(operator, dispositivo.IDApp, value(MERCHANT.codice))
      await sendPush(session, edition, notifica, await tokensOfShop(session, parte.IDNegozio, isOfEdition))
    }),
  )
  const { EsitoMail } = source(tables.OrdineNegozio)
  await patiently(session, () =>
    writeColumns(session, tables.OrdineNegozio, parte.Codice, { EsitoMail: '' }, op('is null', EsitoMail)),
  )
}

/** `esito`: the answer in the words that the customer reads. `testToken`: only this device gets it. */
export async function pushAnswer(
  session: Session,
  { app, ordine }: Dossier,
  esito: string,
  testToken?: string,
): Promise<void> {
  const translate = translatorOf(session)
  const [title, body] = [translate(ESITO), translate(TUA_PRENOTAZIONE, { esito })]
  const tokens = testToken
    ? [testToken]
    : await tokensWhere(
        session,
        op('=', dispositivo.IDUtente, value(ordine.IDUtente)),
        op('=', dispositivo.IDApp, value(app.Codice)),
      )
  await sendPush(
    session,
    editionOf(app),
    { title, body, payload: { id: ordine.Codice, title, body } },
    tokens,
  )
}

/** The devices of all merchants who work for the shop. */
function tokensOfShop(
  session: Session,
  IDNegozio: string | null,
  isOfEdition: QueryToken,
): Promise<string[]> {
  const utente = source(accounts.Utente, 'U')
  const esercente = source(accounts.Esercente, 'E')
  const merchants = subquery({
    type: 's',
    select: [utente.Codice],
    from: [tableOf(utente), join(esercente, esercente.Codice, utente.IDCodice)],
    where: [op('=', esercente.IDNegozio, value(IDNegozio))],
  })
  return tokensWhere(session, op('in', dispositivo.IDUtente, merchants), isOfEdition)
}
