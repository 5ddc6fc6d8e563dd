// What visitors may read of the catalogue. They read the views with texts in their language, and not the tables behind
// them.

import { cloudPart } from '../../../runtime'
import type { CloudPart } from '../../../runtime'
import { VCategoriaProdotto } from './categoriaProdotto'
import { VCategoriaOpzioni, VOpzione } from './opzione'
import { VProdotto } from './vProdotto'

export const catalogueRights: readonly CloudPart[] = [
  cloudPart(VCategoriaProdotto, { load: 'everybody' }),
  cloudPart(VProdotto, { load: 'everybody' }),
  cloudPart(VCategoriaOpzioni, { load: 'everybody' }),
  cloudPart(VOpzione, { load: 'parent' }),
]
