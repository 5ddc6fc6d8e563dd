// The products of each shop. Shops of one kind use the same menu. Each leaves something out and has its own prices.

import { isPricedByOptions } from '../../data/catalogue/productPrice'
import { vlPathFiles } from '../../valueLists/app'
import { KINDS } from './kinds'
import { readMenu, readOptions } from './menus'
import type { OptionGroup, Product, Section } from './menus'
import type { Pictures } from './pictures'
import type { Rows } from './rows'
import type { Shop } from './shops'
import { both, inBoth, shortened } from './texts'

/** Prices differ among the shops of a kind. The first shop has the first factor, and so on. */
const PRICE_LEVELS = [1, 1.05, 0.95, 1.1, 0.9]
/**
 * The limit for one shop over all its sections together, not for each section.
 */
const MOST_PRODUCTS = 40
const LENGTHS = { subtitle: 100, short: 150, long: 255 }

/**
 * Writes categories, products and options as rows, from the top down: each `add` returns a key
 * that the rows below it store. So a parent has to be added before its children and before its own
 * texts. One instance serves several shops and keeps the option groups and icon keys between
 * calls.
 */
export class Catalogue {
  private readonly groups = readOptions()
  /**
   * Keys of the icon rows already added, by icon name.
   */
  private readonly icons = new Map<string, string>()

  constructor(
    private readonly rows: Rows,
    private readonly pictures: Pictures,
  ) {}

  /** `place`: the shop's number among the shops of its kind. */
  addProducts(shop: Shop, IDNegozio: string, place: number): void {
    // `place` counts from 0 and decides two things: which section is left out and which price
    // level applies. The levels repeat, so the sixth shop of a kind, with place 5, has factor 1
    // again.
    const sections = sectionsOf(shop, place)
    for (const [index, { name, icon, products }] of sections.entries()) {
      const category = this.rows.add('CategoriaProdotto', `${shop.name} ${name.ITA}`, {
        IDNegozio,
        IDIcona: this.icon(icon),
        Attivo: true,
        Posizione: index + 1,
      })
      this.rows.addTexts('CategorieProdottoLingue', 'IDCategoriaProdotto', category, { Descrizione: name })
      for (const [position, product] of products.entries())
        this.addProduct(shop, product, position + 1, PRICE_LEVELS[place % PRICE_LEVELS.length]!, {
          IDNegozio,
          IDCategoriaProdotto: category,
        })
    }
  }

  /** The key of an icon for categories, by the icon's name in the app. */
  icon(name: string): string {
    // The row is added only at the first request. Later categories with the same icon, also those
    // of other shops, share its key.
    const known = this.icons.get(name) ?? this.rows.add('Icona', name, { Filename: name, Descrizione: name })
    this.icons.set(name, known)
    return known
  }

  private addProduct(
    shop: Shop,
    product: Product,
    Posizione: number,
    level: number,
    owner: { IDNegozio: string; IDCategoriaProdotto: string },
  ): void {
    const { rows, pictures } = this
    const { name, kind, description, isEnquiry, hasLeaflet } = product
    // Computed before the row, because `MostraPrezzo` depends on it too: a product whose price
    // comes out as 0 is stored with its price hidden.
    const Prezzo = this.priceOf(product, level)
    const IDProdotto = rows.add('Prodotto', `${shop.name} ${name.ITA}`, {
      ...owner,
      Prezzo,
      Tipo: kind,
      Assemblato: kind !== null,
      Attivo: true,
      Whatsapp: isEnquiry,
      MostraPrezzo: Prezzo > 0,
      Posizione,
      jsnTags: JSON.stringify(KINDS[shop.kind].tags.slice(0, 1)),
    })
    // The subtitle and the short description are the same text cut to different lengths. The long
    // description isn't about the product at all: it's the text of the shop's kind.
    const told = inBoth((language) => capitalized(description[language]))
    const folder = vlPathFiles.Prodotto
    rows.addTexts('ProdottoLingua', 'IDProdotto', IDProdotto, {
      Nome: name,
      Sottotitolo: inBoth((language) => shortened(told[language], LENGTHS.subtitle)),
      DescrizioneSintetica: inBoth((language) => shortened(told[language], LENGTHS.short)),
      Descrizione: inBoth((language) => shortened(KINDS[shop.kind].about[language], LENGTHS.long)),
      Immagine1: pictures.tile(folder, product.icon, KINDS[shop.kind].colours),
      FilePdf: hasLeaflet ? pictures.leaflet(folder, 'listino', PRICE_LIST) : null,
      CtaPdf: hasLeaflet ? both('Vedi il listino / See the price list') : null,
    })
    for (const option of product.options) this.addOptions(IDProdotto, option)
  }

  /** Where the options make the price, shops say from how much on. */
  private priceOf({ kind, price, options }: Product, level: number): number {
    // Rounds to ten cents: 6.50 at level 1.05 is 6.825, times 10 is 68.25, which rounds to 68 and
    // gives 6.80.
    if (!isPricedByOptions({ Prezzo: price, Assemblato: true, Tipo: kind }))
      return Math.round(price * level * 10) / 10
    // Adds up the cheapest option of each required group. If these cost 4 and 1.50, the price is
    // 5.50, whatever the optional groups cost. Without a required group it is 0. The level is left
    // out here, since `addOptions` stores the option prices without it too.
    return options
      .map((name) => this.group(name))
      .filter(({ isRequired }) => isRequired)
      .reduce((sum, group) => sum + Math.min(...group.options.map((option) => option.price)), 0)
  }

  private addOptions(IDProdotto: string, name: string): void {
    const { rows } = this
    const { name: Nome, isRequired, isCounted, options } = this.group(name)
    // Option groups are shared in the menus but stored once per product, so the product's key is
    // part of the row's name.
    const IDCategoriaOpzione = rows.add('CategoriaOpzione', `${IDProdotto} ${name}`, {
      IDProdotto,
      Obbligatorio: isRequired,
      QtaVisibile: isCounted,
    })
    rows.addTexts('CategoriaOpzioniLingua', 'IDCategoriaOpzioni', IDCategoriaOpzione, { Nome })
    for (const option of options) {
      const IDOpzione = rows.add('Opzione', `${IDCategoriaOpzione} ${option.name.ITA}`, {
        IDCategoriaOpzione,
        Prezzo: option.price,
        Fisso: option.isFixed,
      })
      rows.addTexts('OpzioneLingua', 'IDOpzione', IDOpzione, { Nome: option.name })
    }
  }

  /**
   * Throws on an unknown name, so a misspelt group in a menu stops the build of the data instead
   * of dropping options.
   */
  private group(name: string): OptionGroup {
    const group = this.groups.get(name)
    if (!group) throw new Error(`There are no options called ${name}`)
    return group
  }
}

const PRICE_LIST = [
  'Stampa Subito',
  '',
  'Bianco e nero: 0,20 a pagina',
  'Colore: 0,60 a pagina',
  'Foto 10x15: 0,35',
]

/**
 * Shops that only take bookings get one fixed menu, without the omission and the limit below. For
 * the others, with a menu of five sections, place 2 loses the section at index 2 and place 5 the
 * one at index 0. Menus with fewer than four sections stay whole.
 */
function sectionsOf({ kind, takesBookingsOnly }: Shop, place: number): Section[] {
  if (takesBookingsOnly) return readMenu('torte-su-misura')
  const menu = readMenu(kind)
  // The first shop of a kind sells everything. Each of the others leaves out another section.
  const kept = menu.filter(
    (_section, index) => place === 0 || menu.length < 4 || index !== place % menu.length,
  )
  // Counts down across the sections in menu order. Sections of 25, 20 and 10 products keep 25, 15
  // and 0. An emptied section stays in the list and still becomes a category.
  let left = MOST_PRODUCTS
  return kept.map((section) => {
    const products = section.products.slice(0, left)
    left -= products.length
    return { ...section, products }
  })
}

function capitalized(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1)
}
