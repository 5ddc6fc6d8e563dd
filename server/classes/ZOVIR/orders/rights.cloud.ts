// Who may have what of carts and orders. Orders are placed, read and changed by operations alone.

import { cloudPart } from '../../../runtime'
import type { CloudPart } from '../../../runtime'
import { VModPagameto } from './modalitaPagamento'
import { PuntoOrdine } from './puntoOrdine'

export const orderParts: readonly CloudPart[] = [
  cloudPart(VModPagameto, { load: 'everybody' }),
  cloudPart(PuntoOrdine, { load: { IDUtente: 'user' } }),
]
