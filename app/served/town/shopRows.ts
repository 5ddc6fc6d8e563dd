// The shops with everything that belongs to them: texts, categories, tags, kinds of delivery with their costs, hours,
// closures, zones.

import { lowestCost } from '../../data/shops/deliveryCost'
import { startOfDay } from '../../library/dates'
import { vlPathFiles, vlTipoConsegna } from '../../valueLists/app'
import { addressAt } from '../../../tools/standIns/maps/addresses'
import { Catalogue } from './catalogue'
import { FEES, HOURS } from './habits'
import { KINDS } from './kinds'
import type { Pictures } from './pictures'
import { keyOf } from './rows'
import type { Rows } from './rows'
import { SHOPS } from './shops'
import type { Shop } from './shops'
import { TOWN } from '../../../tools/standIns/maps/streets'
import type { Place } from '../../../tools/standIns/maps/streets'
import { outline, TENANT } from './tenant'
import { both, fileName, inBoth } from './texts'

/** The old town, between the avenue and the river. */
const CENTRE: readonly Place[] = [
  [-660, -560],
  [-660, 520],
  [660, 540],
  [720, -480],
]

/**
 * The order matters: `Rows` writes tables in the order of their first row, so categories and tags
 * are added before the shops that refer to them, and a shop before its deliveries, hours and zone.
 */
export function addShops(rows: Rows, pictures: Pictures, now: Date): void {
  const catalogue = new Catalogue(rows, pictures)
  for (const [name, { title, description, icon }] of Object.entries(KINDS)) {
    const category = rows.add('CategoriaNegozio', name, { IDApp: TENANT, IDIcona: catalogue.icon(icon) })
    rows.addTexts('CategoriaNegozioLingua', 'IDCategoriaNegozio', category, {
      Titolo: title,
      Descrizione: description,
    })
  }
  // Kinds can share tags, and the tag itself is the key. Without the set, a shared tag would be
  // added twice under one key.
  for (const Codice of new Set(Object.values(KINDS).flatMap(({ tags }) => tags)))
    rows.addPlain('Tag', { Codice })
  for (const [index, shop] of SHOPS.entries()) {
    // The number counts from 1 in the order of `SHOPS`. It determines phone numbers and the choice
    // of the large icon, so a shop inserted in the middle changes both for those after it.
    const IDNegozio = addShop(rows, pictures, shop, index + 1, now)
    addTexts(rows, shop, IDNegozio)
    addDeliveries(rows, shop, IDNegozio)
    addHours(rows, shop, IDNegozio)
    addClosure(rows, shop, IDNegozio, now)
    // Other shops get no row here at all, rather than a zone that covers the whole town.
    if (shop.staysInCentre)
      rows.add('ZonaConsegna', shop.name, {
        IDNegozio,
        Descrizione: 'Centro storico',
        FileXml: outline(CENTRE),
      })
    // The shop's place among those of its kind, from 0: Sakura is 0, Hoshi 1 and Koi 2. `indexOf`
    // compares objects, which works because `filter` keeps the same ones.
    const place = SHOPS.filter(({ kind }) => kind === shop.kind).indexOf(shop)
    catalogue.addProducts(shop, IDNegozio, place)
  }
}

function addShop(rows: Rows, pictures: Pictures, shop: Shop, number: number, now: Date): string {
  const { name, kind, street, isFeatured = false, picture } = shop
  const { tags, colours, scene } = KINDS[kind]
  const { position, number: house } = addressAt(street, shop.number)
  const folder = vlPathFiles.Negozio
  const id = fileName(name)
  // The first shop gets 100101 and the 45th 100145. The three phone columns below share this
  // ending, so no two shops have the same number.
  const phone = String(100_100 + number)
  // In the picture of each shop another icon of its kind is the large one.
  const icons = [...scene.slice(number % scene.length), ...scene.slice(0, number % scene.length)]
  // The name makes the key, and the merchant's profile, the coupons and the promotions compute the
  // same key from it. The category is found in this way too, by the kind's name in `KINDS`. The
  // two tiles take the first two icons, so a kind needs at least two in its scene. The tags are
  // copied before sorting, so that the shared list in `KINDS` keeps its order.
  const IDNegozio = rows.add('Negozio', name, {
    IDApp: TENANT,
    Nome: name,
    NomeBreve: name,
    IDCategoria: keyOf('CategoriaNegozio', kind),
    DataInserimento: now.toISOString(),
    Telefono: `0000 ${phone}`,
    CellulareSms: `+393330${phone}`,
    NumeroWhatsapp: `+390000${phone}`,
    Email: `${id}@borgochiaro.test`,
    SitoWeb: `https://${id}.borgochiaro.test`,
    Indirizzo: `${street} ${house}`,
    Cap: TOWN.postalCode,
    Citta: TOWN.name,
    PV: TOWN.province,
    IndirizzoGeo: `${street} ${house}, ${TOWN.postalCode}, ${TOWN.name} (${TOWN.province})`,
    Latitudine: position.lat,
    Longitudine: position.lng,
    Evidenza: isFeatured,
    Attivo: true,
    TknAttivo: isFeatured,
    Commissione: false,
    OrdineMinimo: FEES[shop.fees].minimum,
    Immagine1: picture ? pictures.copy(folder, `${picture}.jpg`) : pictures.scene(folder, id, colours, icons),
    Immagine2: pictures.tile(folder, icons[0]!, ['#ffffff', colours[0]]),
    Immagine3: pictures.tile(folder, icons[1]!, colours),
    jsnTags: JSON.stringify([...tags].sort()),
  })
  // The tags are stored twice: as JSON in the shop's row and as one row for each tag here. Both
  // come from the same list.
  for (const Tag of tags) rows.addPlain('NegozioTag', { Tag, IDNegozio })
  return IDNegozio
}

function addTexts(rows: Rows, { name, kind, street, hours, fees }: Shop, IDNegozio: string): void {
  const { about, description } = KINDS[kind]
  const where = { ITA: `${name} ti aspetta in ${street}.`, ENG: `${name} awaits you in ${street}.` }
  // `inBoth` calls the function with a language, so the sentence about the street and the one
  // about the kind are joined in the same language.
  rows.addTexts('NegozioLingua', 'IDNegozio', IDNegozio, {
    Titolo1: both('Chi siamo / About us'),
    Descrizione1: inBoth((language) => `${where[language]} ${about[language]}`),
    Titolo2: both('Perché ordinare da noi / Why order from us'),
    Descrizione2: description,
    OrariApertura: HOURS[hours].open,
    OrariConsegna: HOURS[hours].delivers,
    CostiConsegna: FEES[fees].info,
  })
}

function addDeliveries(rows: Rows, shop: Shop, IDNegozio: string): void {
  const { fixed, byEuro, byMetres } = FEES[shop.fees]
  const { Domicilio, Asporto, Prenotazione } = vlTipoConsegna
  // A shop gets a row for all three kinds, and `Attivo` tells which it offers. With
  // `takesBookingsOnly` that is `Prenotazione` alone; otherwise it is the other two.
  for (const TipoConsegna of [Domicilio, Asporto, Prenotazione]) {
    const isDelivery = TipoConsegna === Domicilio
    // Costs belong to delivery alone. The other kinds get a fixed cost of 0 and empty lists, and
    // therefore no rows for tiers below.
    const CostoFisso = isDelivery ? fixed : 0
    const scaglioni = (isDelivery ? byEuro : []).map(([DaEuro, AEuro, Costo]) => ({ DaEuro, AEuro, Costo }))
    const scaglioniDistanza = (isDelivery ? byMetres : []).map(([DaMetri, AMetri, Costo]) => ({
      DaMetri,
      AMetri,
      Costo,
    }))
    // `lowestCost` works from the same cost and tiers that are stored, so its result agrees with
    // them. It is spread last and would override columns of the same name.
    const IDNegozioTipoConsegna = rows.add('NegozioTipoConsegna', `${shop.name} ${TipoConsegna}`, {
      IDNegozio,
      TipoConsegna,
      Attivo: TipoConsegna === Prenotazione ? shop.takesBookingsOnly === true : !shop.takesBookingsOnly,
      CostoFisso,
      PercCommissione: 0,
      ...lowestCost({ kind: { CostoFisso }, amountTiers: scaglioni, distanceTiers: scaglioniDistanza }),
    })
    const owner = { IDNegozioTipoConsegna, IDNegozio, TipoConsegna }
    // The name holds the shop and the lower limit, but not the kind of delivery. Keys stay
    // distinct because `Domicilio` alone has tiers, and as long as no two tiers of one list start
    // at the same value.
    for (const tier of scaglioni) rows.add('Scaglione', `${shop.name} ${tier.DaEuro}`, { ...owner, ...tier })
    for (const tier of scaglioniDistanza)
      rows.add('ScaglioneDistanza', `${shop.name} ${tier.DaMetri}`, { ...owner, ...tier })
  }
}

/**
 * Adds a row for each pair of day and band, so 6 days with 2 bands would give 12. The band's key
 * is computed from its name, which must be the one under which the `FasciaOraria` row is added.
 */
function addHours(rows: Rows, { name, hours }: Shop, IDNegozio: string): void {
  for (const Giorno of HOURS[hours].days)
    for (const band of HOURS[hours].bands)
      rows.add('OrarioConsegnaNegozio', `${name} ${Giorno} ${band}`, {
        IDNegozio,
        Giorno,
        IDFasciaOraria: keyOf('FasciaOraria', band),
      })
}

function addClosure(rows: Rows, { name, closed }: Shop, IDNegozio: string, now: Date): void {
  if (!closed) return
  // The days count from `now` and can be negative. On 10 May, [-2, 5] gives 8 to 15 May, a closure
  // under way, and [12, 19] gives 22 to 29 May, one still to come.
  const [DataDal, DataAl] = closed.map((days) => startOfDay(now).add(days, 'days').format('YYYY-MM-DD'))
  rows.add('ChiusuraNegozio', name, { IDNegozio, DataDal, DataAl, Attivo: true })
}
