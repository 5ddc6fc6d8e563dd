// What people want for supper, and who they are.

import type pg from 'pg'
import { PASSWORDS } from '../support/borgochiaro'
import { addCustomers } from '../support/customers'
import type { Plan, PlannedProduct } from './customer'

/**
 * About half of the plans draw one of these at random.
 */
const CARDS = ['4242424242424242', '5555555555554444', '4000002760003184']
/**
 * Keyed by shop name exactly as the query returns it. At least one of these shops must be among
 * its rows, since some plans choose from these alone. A shop without an entry yields undefined,
 * which is a plan without a coupon.
 */
const COUPONS: ReadonlyMap<string, string> = new Map([
  ['Da Gino', 'VENERDI'],
  ['Osteria del Pozzo', 'BENVENUTO'],
  ['Fioreria Conti', 'FIORI10'],
])

interface Sold {
  shop: string
  category: string
  name: string
  /** In cents. */
  price: number
  /** Its options make the price. */
  isVariable: boolean
  /**
   * True when the shop has no row in "ZonaConsegna", so that no zone has to be matched with the
   * customer's address.
   */
  delivers: boolean
  groups: readonly Group[]
}

/**
 * Comes as JSON from GROUPS, with prices in cents. A product without groups gets an empty list
 * there instead of null, so that length and filter work on every row.
 */
interface Group {
  group: string
  isRequired: boolean
  /** Customers can take an option several times. */
  isCounted: boolean
  options: readonly { name: string; price: number }[]
}

/** The groups of options from which a customer can choose. */
const GROUPS = `(select coalesce(json_agg(json_build_object('group', gt."Nome", 'isRequired', g."Obbligatorio",
    'isCounted', g."QtaVisibile" and p."Tipo" = 'V', 'options', (
      select json_agg(json_build_object('name', ot."Nome", 'price', round(o."Prezzo" * 100)) order by o."Prezzo", ot."Nome")
        from "Opzione" o join "OpzioneLingua" ot on ot."IDOpzione" = o."Codice" and ot."IDLingua" = 'ITA'
       where o."IDCategoriaOpzione" = g."Codice")) order by gt."Nome"), '[]')
  from "CategoriaOpzione" g
  join "CategoriaOpzioniLingua" gt on gt."IDCategoriaOpzioni" = g."Codice" and gt."IDLingua" = 'ITA'
 where g."IDProdotto" = p."Codice"
   and not exists (select from "Opzione" o where o."IDCategoriaOpzione" = g."Codice" and o."Fisso"))`

/** Each has a login of his own. */
export async function planSuppers(sql: pg.Client, count: number, random: () => number): Promise<Plan[]> {
  // Needs a list that isn't empty. Of three entries, 0.7 gives floor(2.1) = 2, the last.
  const choice = <T>(from: readonly T[]): T => from[Math.floor(random() * from.length)]!
  // The fixed order of the rows matters: with the same data and the same random numbers, the same
  // plans come out. Shops must have delivery hours on all seven weekdays, because a customer who
  // finds none left today picks tomorrow.
  const { rows } = await sql.query<Sold>(
    `select n."Nome" shop, ct."Descrizione" category, pt."Nome" "name", round(p."Prezzo" * 100)::int price,
            coalesce(p."Tipo" = 'V', false) "isVariable", ${GROUPS} groups,
            not exists (select from "ZonaConsegna" z where z."IDNegozio" = n."Codice") delivers
       from "Negozio" n join "Prodotto" p on p."IDNegozio" = n."Codice"
       join "CategorieProdottoLingue" ct on ct."IDCategoriaProdotto" = p."IDCategoriaProdotto" and ct."IDLingua" = 'ITA'
       join "ProdottoLingua" pt on pt."IDProdotto" = p."Codice" and pt."IDLingua" = 'ITA'
      where n."Attivo" and p."Attivo" and not p."Whatsapp" and p."Tipo" is distinct from 'P' and p."Prezzo" > 2
        and pt."FilePdf" is null and not exists (select from "ChiusuraNegozio" c where c."IDNegozio" = n."Codice")
        and (select count(distinct "Giorno") from "OrarioConsegnaNegozio" o where o."IDNegozio" = n."Codice") = 7
      order by 1, 2, 3`,
  )
  const shops = [...new Set(rows.map(({ shop }) => shop))]
  const names = await addCustomers(sql, count)
  return names.map((name) => {
    // The draws happen in a fixed order. One more or one less shifts all that follow, and a known
    // seed then gives other suppers.
    const isNew = random() < 0.3
    const shop = choice(random() < 0.3 ? shops.filter((name) => COUPONS.has(name)) : shops)
    const sold = rows.filter((row) => row.shop === shop)
    const composed = sold.filter(({ groups }) => groups.length > 0)
    const first = choice(composed.length > 0 && random() < 0.5 ? composed : sold)
    // From the category of the first, which is itself among the candidates, so the list is never
    // empty. When the same row is drawn twice, the plan has one product.
    const second = choice(sold.filter(({ category }) => category === first.category))
    return {
      username: isNew ? `nuovo-${name}` : name,
      password: PASSWORDS.ada,
      isNew,
      shop,
      products: (first === second || random() < 0.4 ? [first] : [first, second]).map((product) =>
        putTogether(product, random),
      ),
      delivery: first.delivers && random() < 0.7 ? 'Domicilio' : 'take away',
      card: random() < 0.5 ? choice(CARDS) : undefined,
      coupon: random() < 0.7 ? COUPONS.get(shop) : undefined,
    }
  })
}

function putTogether(
  { category, name, price, isVariable, groups }: Sold,
  random: () => number,
): PlannedProduct {
  // A required group is always kept and uses up no random number here. A counted one is taken
  // twice in half of the cases.
  const options = groups
    .filter(({ isRequired }) => isRequired || random() < 0.6)
    .map(({ group, isCounted, options: offered }) => ({
      group,
      quantity: isCounted && random() < 0.5 ? 2 : 1,
      ...offered[Math.floor(random() * offered.length)]!,
    }))
  // One option of 300 taken twice and one of 50 make 650. That is the price of a variable product;
  // any other keeps its own.
  const ofOptions = options.reduce((sum, option) => sum + option.price * option.quantity, 0)
  return { category, name, price: isVariable ? ofOptions : price, options }
}
