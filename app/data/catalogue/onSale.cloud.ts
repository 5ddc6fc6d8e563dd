// What customers can order of a shop now.

import { join, op, source, tableOf, value } from '../../../runtime'
import type { Session } from '../../../runtime'
import { plainText } from '../../../common/texts'
import * as tables from '../../tables/catalogueTables'
import { dbVyk } from '../../tables/dbVyk'

/** What customers read of a product that isn't on sale. */
export const NON_DISPONIBILE = { t: 'Il prodotto non è più disponibile' }

/**
 * Those of the products that are active in an active category of the shop: their keys in capitals. Products that are
 * only sold by chat aren't among them.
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
      op('=', product.Attivo, value(true)),
      op('=', product.Whatsapp, value(false)),
      op('=', category.Attivo, value(true)),
    ],
  })
  return new Set(rows.map(({ Codice }) => plainText(Codice).toUpperCase()))
}
