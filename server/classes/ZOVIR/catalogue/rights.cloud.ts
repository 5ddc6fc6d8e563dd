// Who may have what of the catalogue. Its masters stay on the cloud, and the views in the user’s language carry them.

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
