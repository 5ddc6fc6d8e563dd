// Who gets copies of what, and what he may change of it. The cloud decides that again when the changes arrive.

import { cloudPart } from '../../../runtime'
import { CopiedShop, Kind } from './copies'
import { refuseNamesake } from './shops.cloud'

export const copiedShops = cloudPart(CopiedShop, {
  load: 'everybody',
  update: { rows: { town: 'town' }, columns: ['title'] },
  async onValidate(shop, reason) {
    if (reason === 'save' && shop.title) await refuseNamesake(shop)
  },
})

export const kinds = cloudPart(Kind, { load: 'everybody' })
