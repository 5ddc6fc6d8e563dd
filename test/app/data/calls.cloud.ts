// Who may call whom: whoever has signed in can call any shop, and people of its town answer.

import { cloudPart } from '../../../runtime'
import { callPass } from '../../../runtime/cloud'
import { Calls } from './calls'
import { Shop } from './shops'

/** Minutes. */
const ONE_CALL = 10
const AN_EVENING = 12 * 60

export const calls = cloudPart(Calls, {
  call: {
    call: { by: 'user', run: (session, shop) => callPass(session, { calls: [String(shop)] }, ONE_CALL) },
    answer: {
      by: 'user',
      async run(session, id) {
        const [shop] = await Shop.loadCollection(session, { id, town: session.visitor.town })
        return shop ? callPass(session, { name: shop.id! }, AN_EVENING) : null
      },
    },
  },
})
