// Gives the town's shops random costs, opening hours, closures and zones. Amounts and distances have few possible
// values, so that many lie exactly on a limit. `SEED=7` gives them other ones than usual.

import pg from 'pg'
import { Rows } from '../../app/served/town/rows'
import { TENANT } from '../../app/served/town/tenant'
import { installTown } from './borgochiaro'
import { randomNumbers } from './randomNumbers'

const MOST_TIERS = 4
/**
 * Zero must stay first, since a product's price is picked from the rest. 9.99 and 19.99 fall just
 * below the limits 10 and 20.
 */
const EURO = [0, 5, 9.99, 10, 19.99, 20, 30.5, 80]
const COSTS = [0, 0.1, 1.5, 2.2, 3, 4.99]
/** Thousandths of a degree north of the customer. Each is 111 metres. */
const STEPS = [0, 1, 5, 10, 20]
/**
 * A step is some 111.2 metres, so one step falls between 111 and 112, and ten steps between 1111
 * and 1112.
 */
const METRES = [0, 111, 112, 555, 1111, 1112, 3000]
const BANDS = ['00:00', '00:30', '08:00', '11:59', '12:00', '18:30', '23:00', '23:59']
/** Days around Christmas, and around the nights in which the clocks change. */
const DAYS = [
  '2026-12-22',
  '2026-12-23',
  '2026-12-24',
  '2026-12-27',
  '2027-03-27',
  '2027-03-28',
  '2027-03-29',
]

/** The place to which the shops deliver. */
export const CUSTOMER = { lat: 44.5, lng: 10.5 }

/**
 * The helpers below share it, so `installRandomShops` must set it before they draw. One more draw
 * anywhere changes everything that is drawn after it.
 */
let random: () => number

export async function installRandomShops(databaseUrl: string, count: number): Promise<void> {
  random = randomNumbers(Number(process.env.SEED ?? 1))
  await installTown(databaseUrl)
  const client = new pg.Client(databaseUrl)
  await client.connect()
  try {
    // The new shops borrow the category of one that the town already has.
    const { rows: found } = await client.query<{ IDCategoria: string }>(
      'select "IDCategoria" from "Negozio" limit 1',
    )
    // Collects the rows first. Nothing is written until `insert` gets the client.
    const rows = new Rows()
    // All bands end at 23:59, so an earlier one covers the later ones. The shops share them, and
    // an inactive one can be among a shop's hours too.
    const bands = BANDS.map((Dalle) => {
      const key = rows.add('FasciaOraria', Dalle, {
        IDApp: TENANT,
        Dalle,
        Alle: '23:59',
        Attivo: chance(0.8),
      })
      rows.addTexts('FasciaOrariaLingua', 'IDFasciaOraria', key, { Descrizione: Dalle })
      return key
    })
    for (let index = 0; index < count; index++) addShop(rows, `Random ${index}`, found[0]!.IDCategoria, bands)
    await rows.insert(client)
  } finally {
    await client.end()
  }
}

function addShop(rows: Rows, Nome: string, IDCategoria: string, bands: readonly string[]): void {
  const IDNegozio = rows.add('Negozio', Nome, {
    IDApp: TENANT,
    Nome,
    IDCategoria,
    DataInserimento: '2020-01-01',
    Evidenza: false,
    Attivo: true,
    Latitudine: CUSTOMER.lat + pick(STEPS) / 1000,
    Longitudine: CUSTOMER.lng,
  })
  const IDCategoriaProdotto = rows.add('CategoriaProdotto', Nome, { IDNegozio, Attivo: true })
  const product = rows.add('Prodotto', Nome, {
    IDNegozio,
    IDCategoriaProdotto,
    Prezzo: pick(EURO.slice(1)),
    Assemblato: false,
    Attivo: true,
    Whatsapp: false,
  })
  rows.addTexts('ProdottoLingua', 'IDProdotto', product, { Nome })
  const ofShop = { IDNegozio, TipoConsegna: 1 }
  const IDNegozioTipoConsegna = rows.add('NegozioTipoConsegna', Nome, {
    ...ofShop,
    Attivo: true,
    CostoFisso: pick(COSTS),
  })
  // The limit is drawn anew before each pass: a first tier comes in two cases of three, each
  // further one in one of three, and never a fifth.
  for (let tier = 0; tier < pick([0, 1, MOST_TIERS]); tier++) {
    // Each tier is drawn by itself, so tiers may overlap, leave gaps, or begin and end at the same
    // amount.
    const [DaEuro, AEuro] = pickTwo(EURO)
    rows.add('Scaglione', `${Nome} ${tier}`, {
      ...ofShop,
      IDNegozioTipoConsegna,
      DaEuro,
      AEuro,
      Costo: pick(COSTS),
    })
  }
  for (let tier = 0; tier < pick([0, 1, MOST_TIERS]); tier++) {
    const [DaMetri, AMetri] = pickTwo(METRES)
    const costs = { DaMetri, AMetri, Costo: pick(COSTS) }
    rows.add('ScaglioneDistanza', `${Nome} ${tier}`, { ...ofShop, IDNegozioTipoConsegna, ...costs })
  }
  // Of the 56 pairs of day and band, a shop gets about 1, 11 or 34.
  const share = pick([0.02, 0.2, 0.6])
  for (let Giorno = 0; Giorno < 7; Giorno++)
    for (const IDFasciaOraria of bands)
      if (chance(share))
        rows.add('OrarioConsegnaNegozio', `${Nome} ${Giorno} ${IDFasciaOraria}`, {
          IDNegozio,
          Giorno,
          IDFasciaOraria,
        })
  if (chance(0.5)) {
    const [DataDal, DataAl] = pickTwo(DAYS)
    rows.add('ChiusuraNegozio', Nome, { IDNegozio, DataDal, DataAl, Attivo: chance(0.7) })
  }
  // Taking off 5 puts the sides between 0.005 degrees below the customer and 0.015 above, and
  // exactly on the customer for step 5. Steps 1 and 10 give 44.496 and 44.505.
  const [south, north] = pickTwo(STEPS).map((step) => CUSTOMER.lat + (step - 5) / 1000)
  const [west, east] = pickTwo(STEPS).map((step) => CUSTOMER.lng + (step - 5) / 1000)
  // The corners go round the zone. In another order its sides could cross.
  const corners = [
    [south, west],
    [south, east],
    [north, east],
    [north, west],
  ]
  rows.add('ZonaConsegna', Nome, { IDNegozio, FileXml: corners.map((corner) => corner.join()).join('\n') })
}

function chance(share: number): boolean {
  return random() < share
}

/**
 * `random` stays below 1, so the place stays below the length. The list must not be empty.
 */
function pick<T>(values: readonly T[]): T {
  return values[Math.floor(random() * values.length)]!
}

/** The lesser one first; both may be the same. */
function pickTwo<T>(values: readonly T[]): [T, T] {
  // Sorts places, not values, so a list must ascend for the lesser value to come first.
  const places = [pick([...values.keys()]), pick([...values.keys()])].toSorted((a, b) => a - b)
  return [values[places[0]!]!, values[places[1]!]!]
}
