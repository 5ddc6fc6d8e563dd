// Everything that the messages about an order need. It is read once for all of them.

import { sameKey } from '../../../../common/ids'
import type { Session } from '../../../../runtime'
import { setLanguage } from '../../../session/identity.cloud'
import { Cliente } from '../../accounts/cliente'
import { VProdotto } from '../../catalogue/vProdotto'
import { FasciaOraria } from '../../shops/fasciaOraria'
import type { VFasceOrarie } from '../../shops/fasciaOraria'
import { Negozio } from '../../shops/negozio'
import type { Appl } from '../../tenants/appl'
import { setDescDatiConsegna } from '../openOrder.cloud'
import { ModalitaPagamento } from '../checkout/modalitaPagamento'
import { Ordine } from '../ordine'
import { OrdineDettaglio } from '../ordineDettaglio'
import { OrdineNegozio } from '../ordineNegozio'
import { translateLines } from '../readersNames.cloud'

/** One shop's part of the order. */
export interface ShopPart {
  readonly parte: OrdineNegozio
  readonly negozio: Negozio | null
  readonly lines: readonly OrdineDettaglio[]
  /** The same with the shop's own names of products and options, where the customer reads others. */
  readonly ownLines?: readonly OrdineDettaglio[] | undefined
}

export interface Dossier {
  readonly ordine: Ordine
  /** The same as its shops read it, where the customer reads other words. */
  readonly ownOrdine?: Ordine | undefined
  readonly app: Appl
  /** Null when the customer has deleted his account since. */
  readonly cliente: Cliente | null
  readonly parts: readonly ShopPart[]
  /** The products that are still in the catalogue, as they are described there now. */
  readonly prodotti: readonly VProdotto[]
  /** The order is paid by card. */
  readonly isCard: boolean
  readonly fascia: FasciaOraria | VFasceOrarie | null
  /** False once another process may be telling everybody, because this one has lost its lock. */
  readonly isHeld: () => boolean
}

/** The session must act for the order's customer, and load no other texts meanwhile: for a while it reads the shops' language. */
export async function openDossier(
  session: Session,
  ordine: Ordine,
  isHeld: () => boolean = () => true,
): Promise<Dossier> {
  const { Codice: IDOrdine, IDMetdotoPagamento, IDFasciaOraria, CodCliente } = ordine
  const own = await readForShops(session, IDOrdine)
  const [parti, lines, cliente] = await Promise.all([
    ordine.getColl('collOrdNegozio').load(),
    OrdineDettaglio.loadCollection(session, { IDOrdine }, { orderBy: 'Codice' }),
    Cliente.loadByKey(session, { Codice: CodCliente }),
  ])
  const [read, prodotti, parts] = await Promise.all([
    setDescDatiConsegna(ordine),
    VProdotto.loadCollection(session, { Codice: Array.from(lines, ({ IDProdotto }) => IDProdotto) }),
    Promise.all(
      Array.from(parti)
        .filter((parte) => parte instanceof OrdineNegozio)
        .map(async (parte) => {
          const isOfPart = ({ IDOrdineNegozio }: OrdineDettaglio): boolean =>
            sameKey(IDOrdineNegozio, parte.Codice)
          return {
            parte,
            negozio: await Negozio.loadByKey(session, { Codice: parte.IDNegozio }),
            lines: [...lines].filter(isOfPart),
            ownLines: own?.lines.filter(isOfPart),
          }
        }),
    ),
  ])
  // Their texts may be missing in the customer's language.
  const metodo = read.metodo ?? (await ModalitaPagamento.loadByKey(session, { Codice: IDMetdotoPagamento }))
  const fascia = read.fascia ?? (await FasciaOraria.loadByKey(session, { Codice: IDFasciaOraria }))
  return {
    ordine,
    ownOrdine: own?.ordine,
    app: session.appAttiva!,
    cliente,
    parts,
    prodotti: [...prodotti],
    isCard: metodo?.Carta === true,
    fascia,
    isHeld,
  }
}

/** The order in the town's language. Nothing when the customer reads that, too. */
async function readForShops(
  session: Session,
  IDOrdine: string | null,
): Promise<{ ordine: Ordine; lines: readonly OrdineDettaglio[] } | undefined> {
  const language = session.utente?.IDLinguaApp ?? ''
  const ownLanguage = session.appAttiva?.IDLinguaDefault ?? ''
  if (language === ownLanguage) return undefined
  // Everything else is loaded for the customer afterwards.
  setLanguage(session, ownLanguage)
  try {
    const ordine = (await Ordine.loadByKey(session, { Codice: IDOrdine }))!
    const lines = [...(await OrdineDettaglio.loadCollection(session, { IDOrdine }, { orderBy: 'Codice' }))]
    await Promise.all([setDescDatiConsegna(ordine), translateLines(session, lines)])
    return { ordine, lines }
  } finally {
    setLanguage(session, language)
  }
}
