// Everything that a customer may want to know about a shop before he orders.

import { box, content, icon, item, label, list, page, screenOf, text, translatorOf } from '../../../runtime'
import type { Collection } from '../../../runtime'
import { formatNumToLocal } from '../../library/numbers'
import { formatHttpUrl } from '../../library/texts'
import { vlTipoConsegna } from '../../valueLists/app'
import type { Negozio } from '../../data/shops/negozio'
import type { NegozioLingua } from '../../data/shops/negozioLingua'
import { NegozioTipoConsegna } from '../../data/shops/negozioTipoConsegna'
import { Scaglione, ScaglioneDistanza } from '../../data/shops/scaglione'
import { Actions } from '../shared/actions'
import { openCarrello, showCart } from '../shared/cartButton'
import { deliveryKinds, showDeliveryKinds } from '../shared/deliveryKinds'
import { CARICAMENTO } from '../shared/messages'
import { callNumber, openDirections } from '../shared/outside'
import { pictureOf, showSlides, slides } from '../shared/pictures'
import { listOn } from '../shared/rows'
import { cartBar } from '../shared/topBar'

/**
 * Shows a shop's contacts, opening and delivery hours, free descriptions and delivery costs. The
 * shop and its texts are handed over by the page that opens this one, so they are shown at once,
 * while the costs are fetched afterwards. Each part starts hidden and becomes visible only when
 * there is something to put in it. The two lists of cost tiers are tied to their collections while
 * the page is built and draw their rows when loadCosts assigns the loaded ones. One of them relies
 * on the order in which its tiers were loaded.
 */
interface Options {
  readonly objNeg: Negozio
  /** Null when the shop has no texts in the user's language. */
  readonly objLin: NegozioLingua | null
}

const COSTO_FISSO = { t: 'Sarà aggiunto un costo fisso di @fisso €' }
const PER_ORDINI = { t: 'Per ordini da @da a @a €' }
const ORDINI_SUPERIORI = { t: 'Per ordini superiori a @da' }
const DISTANZA = { t: 'Distanza da @da a @a' }
const DISTANZA_SUPERIORE = { t: 'Per distanza superiore a @da' }
const GRATUITA = { t: 'Gratuita' }
const SITO = { t: 'Sito web' }
const VISUALIZZA_PDF = { t: 'Visualizza il pdf' }

/**
 * Hidden until showContact gives it a text and a handler. The name given here is only the text it
 * starts with.
 */
const contact = (iconName: string, name = '') =>
  item({
    type: 'button',
    detail: 'none',
    wrapText: true,
    visible: false,
    children: { icon: icon({ icon: iconName }), label: label({ text: name }) },
  })

/**
 * The pre-line style keeps the line breaks of the shop's own text, which is set as plain text and
 * would otherwise run together.
 */
const section = (name = '') =>
  box({
    className: 'px-3 py-2',
    visible: false,
    children: {
      lblTitolo: text({ type: 'h6', text: name, className: 'text-uppercase font-14 mb-1' }),
      lblDescrizione: text({ type: 'p', className: 'm-0', style: { whiteSpace: 'pre-line' } }),
    },
  })

/**
 * Both kinds of tiers share this row template, so a change to its parts affects the two listOn
 * calls in onBuild.
 */
const tiers = (name: string) =>
  box({
    className: 'px-3 py-2',
    visible: false,
    children: {
      title: text({ type: 'h6', text: name, className: 'font-14 mb-1' }),
      rows: list({
        noLines: true,
        children: {
          tplScaglione: box({
            className: 'd-flex justify-content-between py-1',
            children: {
              txtScaglione: text({ type: 'span' }),
              txtCosto: text({ type: 'span', className: 'text-nowrap pl-2' }),
            },
          }),
        },
      }),
    },
  })

export class NegozioInfo extends screenOf('NegozioInfo', {
  page: page({
    children: {
      header: cartBar(),
      content: content({
        children: {
          pictures: slides(),
          Indirizzo: contact('vyk-pin-mappa'),
          consegna: deliveryKinds(),
          telefono: contact('vyk-telefono'),
          sitoweb: contact('vyk-link', SITO.t),
          pdf: contact('vyk-documento'),
          OrariApertura: section('Orari di apertura'),
          OrariConsegna: section('Orari di consegna'),
          CostiConsegna: section('Info di consegna'),
          txtCostoFisso: text({ type: 'p', className: 'px-3', visible: false }),
          ScaglioniImporto: tiers('COSTI DI CONSEGNA'),
          ScaglioniDistanza: tiers('SUPPLEMENTO PER DISTANZA'),
          cntDesc1: section(),
          cntDesc2: section(),
          cntDesc3: section(),
          cntDesc4: section(),
        },
      }),
    },
  }),
}) {
  private readonly actions = new Actions(this.app)
  private importi!: Collection<Scaglione>
  private distanze!: Collection<ScaglioneDistanza>

  override onBuild(): void {
    const { header: top, content: shown } = this.page
    const translate = translatorOf(this.app)
    top.navbar.buttons.cart.btnCarrello.onClick = () => openCarrello(this.app, this.actions)
    this.importi = listOn(this, Scaglione, shown.ScaglioniImporto.rows.tplScaglione, (tier, row) => {
      const [da, a] = [amount(tier.DaEuro), amount(tier.AEuro)]
      // A cost of null, zero or less makes the tier free, and its upper bound is then left out. A
      // tier from 0 to 30 with a cost of 2 is worded as a range with its price, while one from 30
      // with a cost of 0 is worded as orders above 30, 'Gratuita'.
      const isFree = (tier.Costo ?? 0) <= 0
      row.txtScaglione.innerText = isFree
        ? translate(ORDINI_SUPERIORI, { da })
        : translate(PER_ORDINI, { da, a })
      row.txtCosto.innerText = isFree ? translate(GRATUITA) : `${amount(tier.Costo)} €`
      row.txtCosto.textColor = isFree ? 'primary' : null
    })
    this.distanze = listOn(
      this,
      ScaglioneDistanza,
      shown.ScaglioniDistanza.rows.tplScaglione,
      (tier, row) => {
        const [da, a] = [kilometres(tier.DaMetri), kilometres(tier.AMetri)]
        // The farthest tier is worded without an upper bound, whatever its AMetri says. This holds
        // because loadCosts sorts by DaMetri, so another order would open the wrong tier. A single
        // tier is also the last one.
        const isLast = [...this.distanze].at(-1)?.Codice === tier.Codice
        row.txtScaglione.innerText = isLast
          ? translate(DISTANZA_SUPERIORE, { da })
          : translate(DISTANZA, { da, a })
        // This is a supplement, so a missing or zero cost reads '0 €' rather than 'Gratuita',
        // though it gets the same colour.
        row.txtCosto.innerText = tier.Costo ? `${amount(tier.Costo)} €` : '0 €'
        row.txtCosto.textColor = tier.Costo ? null : 'primary'
      },
    )
  }

  override async onLoad({ objNeg, objLin }: Options): Promise<void> {
    this.showShop(objNeg)
    // Without texts their sections simply stay hidden, as they were built.
    if (objLin) this.showTexts(objNeg, objLin)
    this.onBack()
    await this.actions.fill(this.page.content, () => this.loadCosts(objNeg), CARICAMENTO)
  }

  override onBack(): void {
    showCart(this.app, this.page.header.navbar.buttons.cart)
  }

  private showShop(shop: Negozio): void {
    const { app } = this
    const { pictures, Indirizzo, telefono, sitoweb } = this.page.content
    this.page.header.navbar.title.innerText = shop.Nome ?? ''
    showSlides(pictures, app, 'Negozio', shop)
    // The same value is shown and used for the directions. The plain address only steps in when
    // IndirizzoGeo is null or undefined.
    const address = shop.IndirizzoGeo ?? shop.Indirizzo
    showContact(Indirizzo, address, () => openDirections(app, address))
    // The line is hidden without a number, so a tap finds one.
    showContact(telefono, shop.Telefono, () => callNumber(app, shop.Telefono!))
    // Without a site the && passes the empty value on and the line stays hidden. With one, the
    // translated words are shown, not the address itself.
    showContact(sitoweb, shop.SitoWeb && translatorOf(app)(SITO), () =>
      app.open(formatHttpUrl(shop.SitoWeb ?? ''), '_blank'),
    )
  }

  private showTexts(shop: Negozio, texts: NegozioLingua): void {
    const { app } = this
    const shown = this.page.content
    // The link decides whether the line appears. Its caption is the shop's own CtaPdf or, if that
    // is null or empty, the general words.
    showContact(shown.pdf, texts.LinkPdf && (texts.CtaPdf || translatorOf(app)(VISUALIZZA_PDF)), () =>
      app.open(pictureOf(app, 'Negozio', texts.LinkPdf) ?? '', '_blank'),
    )
    // These names are both parts of the page and fields of the texts, so renaming either side
    // breaks the pairing.
    for (const name of ['OrariApertura', 'OrariConsegna', 'CostiConsegna'] as const) {
      shown[name].visible = Boolean(texts[name])
      shown[name].lblDescrizione.innerText = texts[name] ?? ''
    }
    for (const number of [1, 2, 3, 4] as const) {
      const place = shown[`cntDesc${number}`]
      // The description alone decides: a Titolo2 without a Descrizione2 leaves cntDesc2 hidden.
      place.visible = Boolean(texts[`Descrizione${number}`])
      place.lblTitolo.innerText = texts[`Titolo${number}`] ?? ''
      place.lblDescrizione.innerText = texts[`Descrizione${number}`] ?? ''
    }
  }

  private async loadCosts({ Codice: IDNegozio }: Negozio): Promise<void> {
    const { app } = this
    const { consegna, txtCostoFisso, ScaglioniImporto, ScaglioniDistanza } = this.page.content
    // Both lists of tiers take only active rows for home delivery. The delivery kinds are loaded
    // without that limit, because the page shows all the active ones.
    const home = { IDNegozio, TipoConsegna: vlTipoConsegna.Domicilio, Attivo: true }
    const [tipi, importi, distanze] = await Promise.all([
      NegozioTipoConsegna.loadCollection(app, { IDNegozio, Attivo: true }),
      Scaglione.loadCollection(app, home, { orderBy: 'DaEuro' }),
      ScaglioneDistanza.loadCollection(app, home, { orderBy: 'DaMetri' }),
    ])
    showDeliveryKinds(consegna, [...tipi])
    // The fixed cost is taken from the home delivery row. If the shop has no such row, or its cost
    // is null, it counts as 0 and the line stays hidden.
    const fisso =
      [...tipi].find(({ TipoConsegna }) => TipoConsegna === vlTipoConsegna.Domicilio)?.CostoFisso ?? 0
    txtCostoFisso.visible = fisso > 0
    txtCostoFisso.innerText = translatorOf(app)(COSTO_FISSO, { fisso: amount(fisso) })
    this.importi.collection = importi
    this.distanze.collection = distanze
    // The box holds the heading too, so hiding it keeps a title from standing over an empty list.
    ScaglioniImporto.visible = importi.length > 0
    ScaglioniDistanza.visible = distanze.length > 0
  }
}

type Contact = NegozioInfo['page']['content']['telefono']

function showContact(place: Contact, name: string | null | undefined, open: () => unknown): void {
  place.visible = Boolean(name)
  place.label.innerText = name ?? ''
  place.onClick = open
}

/**
 * Null counts as 0, so a tier without a lower bound is shown as starting from zero.
 */
function amount(value: number | null): string {
  return formatNumToLocal(value ?? 0, true)
}

/**
 * Distances are stored in metres: 2500 becomes 2.5 before it is formatted, and null becomes 0.
 */
function kilometres(metres: number | null): string {
  return `${amount((metres ?? 0) / 1000)} km`
}
