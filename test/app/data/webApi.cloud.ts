// Which programs may do what: each has the sales of the person whose name and password it brings. Try
// `curl -u NAME:PASSWORD 'http://localhost:8080/odata/Sale?$expand=lines'`.

import { cloudPart } from '../../../runtime'
import { Sale, SaleLine, state } from './webApi'

const own = { seller: 'user' } as const

export const sales = cloudPart(Sale, {
  webApi: {
    load: own,
    insert: { rows: own, columns: ['customer', 'total'] },
    update: { rows: own, columns: ['state'] },
    delete: own,
    call: { waiting: { returns: 'i' } },
  },
  call: {
    waiting: {
      by: 'user',
      run: async (session) =>
        (await Sale.loadCollection(session, { seller: session.visitor.user, state: state.New })).length,
    },
  },
})

export const saleLines = cloudPart(SaleLine, { webApi: { load: 'parent' } })
