// Everything that the messages about an order need. It is read once for all of them.

import { sameKey } from '../../../../common/ids'
import type { Session } from '../../../../runtime'
import { Cliente } from '../../accounts/cliente'
import { VProdotto } from '../../catalogue/vProdotto'
import { FasciaOraria } from '../../shops/fasciaOraria'
import type { VFasceOrarie } from '../../shops/fasciaOraria'
import { Negozio } from '../../shops/negozio'
import type { Appl } from '../../tenants/appl'
import { setDescDatiConsegna } from '../openOrder.cloud'
import { ModalitaPagamento } from '../checkout/modalitaPagamento'
import type { Ordine } from '../ordine'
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
  readonly app: Appl
  /** Null when the customer has deleted his account since. */
  readonly cliente: Cliente | null
  readonly parts: readonly ShopPart[]
  /** The products that are still in the catalogue, as they are described there now. */
  readonly prodotti: readonly VProdotto[]
  /** The order is paid by card. */
  readonly isCard: boolean
  readonly fascia: FasciaOraria | VFasceOrarie | null
}

/** The session must act for the order's customer. */
export async function openDossier(session: Session, ordine: Ordine): Promise<Dossier> {
  const { Codice: IDOrdine, IDMetdotoPagamento, IDFasciaOraria, CodCliente } = ordine
  const [parti, lines, ownLines, cliente] = await Promise.all([
    ordine.getColl('collOrdNegozio').load(),
    OrdineDettaglio.loadCollection(session, { IDOrdine }),
    linesForShops(session, IDOrdine),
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
            ownLines: ownLines?.filter(isOfPart),
          }
        }),
    ),
  ])
  // Their texts may be missing in the customer's language.
  const metodo = read.metodo ?? (await ModalitaPagamento.loadByKey(session, { Codice: IDMetdotoPagamento }))
  const fascia = read.fascia ?? (await FasciaOraria.loadByKey(session, { Codice: IDFasciaOraria }))
  return {
    ordine,
    app: session.appAttiva!,
    cliente,
    parts,
    prodotti: [...prodotti],
    isCard: metodo?.Carta === true,
    fascia,
  }
}

/** Nothing when the customer reads the town's language, too. */
async function linesForShops(
  session: Session,
  IDOrdine: string | null,
): Promise<OrdineDettaglio[] | undefined> {
  const language = session.appAttiva?.IDLinguaDefault ?? ''
  if (session.utente?.IDLinguaApp === language) return undefined
  const lines = [...(await OrdineDettaglio.loadCollection(session, { IDOrdine }))]
  await translateLines(session, lines, language)
  return lines
}
