// What a shop's program may do with orders of the town: it has its own, and nobody else's. Those that it adds were placed
// at its counter.

import { generateUID36 } from '../../common/ids'
import { Ordine } from '../../app/data/orders/ordine'
import { OrdineDettaglio } from '../../app/data/orders/ordineDettaglio'
import { vlStatoOrdine } from '../../app/valueLists/app'
import { cloudPart } from '../../runtime'
import { Comanda } from './comanda'

/**
 * Adds the cloud's side to `Comanda`: the rows and columns open to the web API, the calls with who
 * may make them, and what happens on saving. A new row passes two hooks that depend on each other:
 * `onValidate` fills in its key and amounts, and `onSave` uses them to create the order it belongs
 * to.
 */
const own = { IDNegozio: 'shop' } as const

export const comanda = cloudPart(Comanda, {
  webApi: {
    load: own,
    insert: { rows: own, columns: ['Totale'] },
    update: { rows: own, columns: ['Stato', 'MsgPrenotazioneRifiutata'] },
    delete: own,
    call: { daFare: { returns: 'i' }, prepara: { takes: { numeri: 'vc', entro: 'dt' }, returns: 'vc' } },
  },
  call: {
    daFare: {
      by: 'shop',
      // Counts by loading the new rows of the visitor's own shop. The shop comes from the session,
      // not from a parameter.
      async run(session) {
        const { Nuovo: Stato } = vlStatoOrdine
        return (await Comanda.loadCollection(session, { IDNegozio: session.visitor.shop, Stato })).length
      },
    },
    prepara: {
      by: 'shop',
      // With the numbers `7,8` and a time of 18:30 UTC the label says `7,8 entro le 18`. Hours are
      // in UTC, whatever the machine's time zone.
      run: (_session, numeri, entro) =>
        `${String(numeri)} entro le ${entro instanceof Date ? entro.getUTCHours() : '?'}`,
    },
    chiama: { by: 'everybody', run: () => 'Drin!' },
  },
  // Changes of existing rows pass untouched. A new one may bring its `IDOrdine`, otherwise it gets
  // one. The web API takes only `Totale` on insert, so the other amounts are derived here: a total
  // of 12 gives an `Importo` of 12 with no coupon and no delivery cost.
  onValidate(part) {
    if (!part.inserted) return
    part.IDOrdine ??= generateUID36()
    part.Importo = part.Totale
    part.ImportoCoupon = part.CostoConsegna = 0
  },
  // The order is saved before the row, under the key that the row already refers to. The number,
  // date and customer of a `Comanda` are read through that relation.
  async onSave(part, phase) {
    if (phase !== 'beforeSave' || !part.inserted) return
    const { app, IDOrdine: Codice, Importo, Totale } = part
    const { app: IDApp, user: IDUtente } = app.visitor
    const order = new Ordine(app, {
      Codice,
      IDApp,
      IDUtente,
      Importo,
      Totale,
      CognomeDestinatario: 'Al banco',
    })
    Object.assign(order, { inserted: true, ImportoCoupon: 0, CostoConsegna: 0, Regalo: false })
    // `save` reports a refusal by its result. Throwing keeps the row from being treated as if its
    // order existed.
    if (!(await order.save())) throw new Error(order.getDocErrors())
  },
})

export const riga = cloudPart(OrdineDettaglio, { webApi: { load: 'parent' } })
