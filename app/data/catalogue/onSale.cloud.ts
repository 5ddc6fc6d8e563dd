// What customers can order of a shop now.

import { join, op, source, tableOf, value } from '../../../runtime'
import type { QueryToken, Session, Source } from '../../../runtime'
import { plainText } from '../../../common/texts'
import * as tables from '../../tables/catalogueTables'
import { dbVyk } from '../../tables/dbVyk'
import { vlTipoAssemblato } from '../../valueLists/app'

/** What customers read of a product that isn't on sale. */
export const NON_DISPONIBILE = { t: 'Il prodotto non è più disponibile' }

/** Which products are counted or listed. */
export interface Offering {
  /** Only active ones. */
  readonly activeOnly: boolean
  /** Also products that can only be reserved. */
  readonly withBookable: boolean
}

/**
 * Those of the products that are active in an active category of the shop: their keys in capitals. Products that are
 * only sold by chat aren't among them, nor those to reserve where the town has switched reservations off.
 */
export async function productsOnSale(
  session: Session,
  IDNegozio: string | null,
  products: readonly (string | null)[],
): Promise<ReadonlySet<string>> {
  const product = source(tables.Prodotto, 'P')
  const category = source(tables.CategoriaProdotto, 'C')
  const rows = await dbVyk(session).rows({
    select: [product.Codice],
    from: [tableOf(product), join(category, category.Codice, product.IDCategoriaProdotto)],
    where: [
      op('in', product.Codice, value(products)),
      op('=', product.IDNegozio, value(IDNegozio)),
      ...isOffered(product, {
        activeOnly: true,
        withBookable: session.appAttiva?.MdlPrenotazione === true,
      }),
      op('=', product.Whatsapp, value(false)),
      op('=', category.Attivo, value(true)),
    ],
  })
  return new Set(rows.map(({ Codice }) => plainText(Codice).toUpperCase()))
}

export function isOffered(
  { Attivo, Tipo }: Source<typeof tables.Prodotto>,
  { activeOnly, withBookable }: Offering,
): QueryToken[] {
  const { Prenotabile } = vlTipoAssemblato
  return [
    ...(activeOnly ? [op('=', Attivo, value(true))] : []),
    ...(withBookable ? [] : [op('or', op('is null', Tipo), op('<>', Tipo, value(Prenotabile)))]),
  ]
}
