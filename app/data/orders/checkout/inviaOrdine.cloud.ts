// Places an order. A phone may send the same order as often as it likes, to any process and host. There is always only
// one order with its key, or a refusal that leaves nothing behind. First the money is reserved. Then the whole order is
// stored at once. Only then the money is taken and everybody is told. If a process is lost on the way, the sweep does
// the rest.

import { isGuid, sameKey } from '../../../../common/ids'
import { plainText } from '../../../../common/texts'
import { fn, op, set, source, tableOf, value } from '../../../../runtime'
import type { QueryObject, Session } from '../../../../runtime'
import { inBackground } from '../../../../runtime/application/inBackground'
import { Cliente as ClienteTable } from '../../../tables/accountTables'
import { dbVyk } from '../../../tables/dbVyk'
import * as tables from '../../../tables/orderTables'
import { Coupon as couponTable } from '../../../tables/promotionTables'
import { rifiutoCarta } from '../../../library/rifiutoCarta'
import { translatorOf } from '../../../library/translation'
import { vlTipoUtilizzo } from '../../../valueLists/app'
import { Cliente } from '../../accounts/cliente'
import { Utente } from '../../accounts/utente'
import type { VCoupon } from '../../promotions/coupon'
import { controllaCoupon } from '../../promotions/regoleCoupon'
import { scriviColonne } from '../../base/scriviColonne.cloud'
import { scriviLogApp } from '../../tenants/scriviLog.cloud'
import type { Carrello } from '../cart/carrello'
import { percentuale, quotaDelNegozio } from '../payment/commissione'
import { componiOrdine } from './composizione'
import { numera } from './numerazione.cloud'
import type { Ordine } from '../ordine'
import { apriCarte, bloccoPagamenti, pagamentiAperti, riserva } from '../payment/pagamento.cloud'
import { preparaOrdine } from './preparazione.cloud'
import type { Preparazione } from './preparazione.cloud'
import { Rifiuto } from './rifiuto'
import { leggiRichiesta } from './scelteOrdine'
import type { RichiestaOrdine, RispostaOrdine } from './scelteOrdine'
import { concludiOrdine } from './seguiti.cloud'
import { verifica, verificaLunghezze } from './verifiche.cloud'
import type { Verificato } from './verifiche.cloud'

const ALTRA_CARTA = { t: "<br>Prova con un'altra carta o scegli un altro metodo di pagamento" }
const TOTALE_CAMBIATO = { t: "Il totale è cambiato: controlla l'ordine e invialo di nuovo." }
const POCHI_PUNTI = { t: 'I punti non bastano per il premio scelto' }

export async function inviaOrdine(session: Session, sent: unknown): Promise<RispostaOrdine> {
  const { user } = session.visitor
  const richiesta = leggiRichiesta(sent)
  if (!user || !isGuid(richiesta.Codice)) throw new Error('An order needs a customer and a key')
  return dbVyk(session).exclusively(bloccoPagamenti(user), async () => {
    try {
      const risposta =
        (await trovaInviato(session, richiesta.Codice)) ?? (await invia(session, user, richiesta))
      annota(session, richiesta, risposta)
      return risposta
    } catch (error) {
      const isRefused = error instanceof Rifiuto
      annota(session, richiesta, {
        EsitoBool: false,
        Testo: isRefused ? error.message : `ex: ${String(error)}`,
      })
      if (isRefused) return { EsitoBool: false, Testo: error.message }
      throw error
    }
  })
}

/** Notes the request and its answer in the diary. The secret for the bank's question to the customer is left out. */
function annota(session: Session, richiesta: RichiestaOrdine, risposta: RispostaOrdine): void {
  const { clientSecret, ...esito } = risposta
  const stato = clientSecret ? { stato: 'requires_action' } : {}
  inBackground(session, () =>
    scriviLogApp(session, 'inviaOrdine()', JSON.stringify({ ...esito, ...stato, richiesta })),
  )
}

/** Whether an order exists whose answer got lost. Waits while the order is still being placed. */
export async function cercaInviato(session: Session, Codice: string): Promise<boolean> {
  const { user } = session.visitor
  if (!user || !isGuid(Codice)) return false
  return dbVyk(session).exclusively(bloccoPagamenti(user), async () => {
    const ordine = await cerca(session, Codice)
    return sameKey(ordine?.IDUtente, user)
  })
}

async function trovaInviato(session: Session, Codice: string): Promise<RispostaOrdine | undefined> {
  const ordine = await cerca(session, Codice)
  if (!ordine) return undefined
  if (!sameKey(ordine.IDUtente, session.visitor.user)) throw new Error('That order is another customer’s')
  return { EsitoBool: true, Testo: '', Codice: plainText(ordine.Codice), Numero: plainText(ordine.Numero) }
}

/** Most orders are sent only once, so this reads no more than it must. */
async function cerca(session: Session, key: string) {
  const ordine = source(tables.Ordine)
  const { Codice, IDUtente, Numero } = ordine
  const [found] = await dbVyk(session).rows({
    select: [Codice, IDUtente, Numero],
    from: [tableOf(ordine)],
    where: [op('=', Codice, value(key))],
  })
  return found
}

async function invia(
  session: Session,
  IDUtente: string,
  richiesta: RichiestaOrdine,
): Promise<RispostaOrdine> {
  const [preparazione, cliente] = await Promise.all([
    preparaOrdine(session, richiesta.scelte),
    Cliente.loadByKey(session, { Codice: session.visitor.customer }),
  ])
  if (!cliente) throw new Error('The customer has no profile')
  const verificato = await verifica(session, cliente, richiesta, preparazione)
  const { app, TipoConsegna, premio } = verificato
  const { scelte, righe, prenotazione, importi } = preparazione
  const ordine = componiOrdine(session, {
    Codice: richiesta.Codice,
    IDApp: app.Codice,
    IDUtente,
    cliente,
    scelte,
    righe,
    prenotazione,
    TipoConsegna,
    IDCoupon: preparazione.coupon?.Codice ?? null,
    importi,
    soglia: app.FidelityAttiva ? app.FidelitySoglia : undefined,
    premio,
    VersioneApp: richiesta.VersioneApp ?? '',
  })
  verificaLunghezze(session, ordine.getAllDocuments())
  const isCharged = verificato.carta && importi.totale > 0
  if (isCharged) {
    const { clientSecret } = await riservaImporto(session, richiesta, preparazione, verificato)
    if (clientSecret) return { EsitoBool: false, Testo: '', clientSecret }
    // This changes when the money is taken.
    ordine.EsitoPagBool = false
  }
  const stored = await registra(session, ordine, preparazione, isCharged ? cliente.StripeCustomerID : null)
  concludiOrdine(session.application, richiesta.Codice)
  return stored
}

async function riservaImporto(
  session: Session,
  { carta, Codice }: RichiestaOrdine,
  { importi, tipo }: Preparazione,
  { app, cliente, negozio, TipoConsegna }: Verificato,
): Promise<{ clientSecret?: string | undefined }> {
  const translate = translatorOf(session)
  const stripe = apriCarte(session.application, app)
  const user = await Utente.loadByKey(session, { Codice: session.visitor.user })
  const customer = cliente.StripeCustomerID
  if (!customer || !carta) throw new Rifiuto(translate(ALTRA_CARTA).slice('<br>'.length))
  const isConnected = app.MdlStripeConnect && negozio.ConnectID
  const percent = percentuale(app, negozio, TipoConsegna, tipo)
  const shop = isConnected ? ` - ${negozio.Nome}` : ''
  const { intent, clientSecret, rifiuto } = await riserva(stripe, {
    ordine: Codice,
    utente: session.visitor.user!,
    importo: importi.totale,
    customer,
    carta,
    description: `Ordine #${user?.Username ?? ''}${shop}`,
    quota: isConnected
      ? { destination: negozio.ConnectID!, amount: quotaDelNegozio(importi.totale, percent) }
      : undefined,
  })
  if (!intent && !clientSecret) {
    // The customer won't be asked whether he wants to use this card again.
    if (rifiuto?.type === 'card_error')
      await scriviColonne(session, ClienteTable, cliente.Codice, { StripeCardID: null })
    throw new Rifiuto((rifiuto ? rifiutoCarta(rifiuto, session.langCode) : '') + translate(ALTRA_CARTA))
  }
  return { clientSecret }
}

/** Stores the order and everything that belongs to it, or nothing. */
async function registra(
  session: Session,
  ordine: Ordine,
  { righe, coupon }: Preparazione,
  /** The customer's id at the card service, if money was reserved there. */
  customer: string | null,
): Promise<RispostaOrdine> {
  const database = dbVyk(session)
  const { Codice } = ordine
  try {
    const Numero = await database.transaction(async () => {
      await togliDalCarrello(session, righe)
      if (ordine.IDPremio) await verificaPunti(session, ordine)
      if (coupon) await usaCoupon(session, coupon)
      // An error here undoes the whole transaction.
      if (!(await ordine.save({ skipResetState: true })))
        throw new Error(`The order can't be stored: ${ordine.getDocErrors()}`)
      // This comes last, because all other orders of the town wait until the transaction ends.
      return numera(session, ordine)
    })
    return { EsitoBool: true, Testo: '', Codice: Codice ?? '', Numero }
  } catch (error) {
    // The answer to the commit may have got lost, too. Then the order is stored all the same.
    const stored = await trovaInviato(session, Codice ?? '')
    if (stored) return stored
    if (customer) await liberaImporto(session, customer, Codice ?? '')
    throw error
  }
}

/** Releases the reserved money. If that fails, the sweep does it later. */
async function liberaImporto(session: Session, customer: string, ordine: string): Promise<void> {
  const stripe = apriCarte(session.application, session.appAttiva)
  try {
    for (const { id } of await pagamentiAperti(stripe, customer, ordine)) await stripe.cancelPaymentIntent(id)
  } catch (error) {
    session.application.log(
      'WARN',
      `The money for the order ${ordine} stays reserved: ${String(error)}`,
      'orders',
    )
  }
}

function write(query: QueryObject): { qry: QueryObject } {
  return { qry: { dm: 'DBVyk', ...query } }
}

/** Removes only the lines that were ordered, as they were priced. */
async function togliDalCarrello(session: Session, righe: readonly Carrello[]): Promise<void> {
  const { Codice, Quantita } = source(tables.Carrello)
  const priced = righe.map((riga) =>
    op('and', op('=', Codice, value(riga.Codice)), op('=', Quantita, value(riga.Quantita))),
  )
  const removed = await dbVyk(session).execute(
    write({
      type: 'd',
      table: tables.Carrello.name,
      where: [priced.length > 1 ? op('or', ...priced) : priced[0]!],
    }),
  )
  if (removed !== righe.length) throw new Rifiuto(translatorOf(session)(TOTALE_CAMBIATO))
}

async function usaCoupon(session: Session, coupon: VCoupon): Promise<void> {
  if (coupon.TipoUtilizzo !== vlTipoUtilizzo.SolaVolta) return
  const { Codice, Usato } = source(couponTable)
  const used = await dbVyk(session).execute(
    write({
      type: 'u',
      table: couponTable.name,
      select: [set('Usato', value(true))],
      where: [
        op('=', Codice, value(coupon.Codice)),
        op('=', fn('coalesce', Usato, value(false)), value(false)),
      ],
    }),
  )
  if (used === 1) return
  const uso = { codice: coupon.CodeCoupon ?? '', utente: undefined, subTotale: 0 }
  throw new Rifiuto(controllaCoupon({ ...datiCoupon(coupon), Usato: true }, uso, translatorOf(session)).Testo)
}

function datiCoupon({ ValiditaDal, ValiditaAl, IDUtente, SpesaMinima, Tipo, Valore }: VCoupon) {
  return { ValiditaDal, ValiditaAl, IDUtente, SpesaMinima, Tipo, Valore }
}

async function verificaPunti(session: Session, ordine: Ordine): Promise<void> {
  await dbVyk(session).lock(`punti di ${ordine.IDUtente}`)
  const cost = [...ordine.getColl('collPunti')].reduce(
    (sum, row) => sum + Math.max(0, -Number(row.getColumn('Punti'))),
    0,
  )
  if ((await Utente.getSaldoPunti(session)) < cost) throw new Rifiuto(translatorOf(session)(POCHI_PUNTI))
}
