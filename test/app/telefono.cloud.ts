// Who may call whom: a customer any shop, and a shop nobody.

import { cloudPart } from '../../runtime'
import { callPass } from '../../runtime/cloud'
import { Telefono } from './telefono'

/** Minutes. */
const ONE_CALL = 10
const AN_EVENING = 12 * 60

export const telefono = cloudPart(Telefono, {
  call: {
    chiama: { by: 'user', run: (session, shop) => callPass(session, { calls: [String(shop)] }, ONE_CALL) },
    rispondi: {
      by: 'everybody',
      run(session) {
        const { shop } = session.visitor
        return shop ? callPass(session, { name: shop }, AN_EVENING) : null
      },
    },
  },
})
