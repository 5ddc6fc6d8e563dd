// What a shop's program may do with the sample's orders: it has its own, and nobody else's.

import { vlStatoOrdine } from '../../app/valueLists/app'
import { OrdineDettaglio } from '../../app/data/orders/ordineDettaglio'
import { cloudPart } from '../../runtime'
import { Comanda } from './comanda'

export const comanda = cloudPart(Comanda, {
  webApi: {
    load: { IDNegozio: 'shop' },
    update: { rows: { IDNegozio: 'shop' }, columns: ['Stato'] },
    call: ['daFare'],
  },
  call: {
    daFare: {
      by: 'shop',
      async run(session) {
        const { Nuovo: Stato } = vlStatoOrdine
        return (await Comanda.loadCollection(session, { IDNegozio: session.visitor.shop, Stato })).length
      },
    },
    chiama: { by: 'everybody', run: () => 'Drin!' },
  },
})

export const riga = cloudPart(OrdineDettaglio, { webApi: { load: 'parent' } })
