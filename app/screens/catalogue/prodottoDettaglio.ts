// The page of a product. The customer chooses options and the quantity.

import {
  box,
  button,
  content,
  footer,
  item,
  label,
  list,
  page,
  plainInput,
  screenOf,
  text,
  translatorOf,
} from '../../../runtime'
import type { Collection } from '../../../runtime'
import { sameKey } from '../../../common/ids'
import { toEuro } from '../../library/money'
import { vlTipoAssemblato } from '../../valueLists/app'
import { VCategoriaOpzioni } from '../../data/catalogue/opzione'
import type { VOpzione } from '../../data/catalogue/opzione'
import { hasOptions, unitPrice } from '../../data/catalogue/productPrice'
import type { VProdotto } from '../../data/catalogue/vProdotto'
import type { Addition } from '../../session/cartAddition'
import { euro } from '../orders/parts'
import { Actions } from '../shared/actions'
import { putIntoCart } from '../shared/addToCart'
import { openCarrello, showCart } from '../shared/cartButton'
import { choose } from '../shared/choice'
import { showMessage } from '../shared/messages'
import { askShop } from '../shared/outside'
import { pictureOf, showSlides, slides } from '../shared/pictures'
import { quantityButtons } from '../shared/quantity'
import { listOn } from '../shared/rows'
import { cartBar } from '../shared/topBar'

/**
 * Shows one product and keeps the customer's choices on the record itself: the pieces in Quantita,
 * the options in collOptSelected. onBuild connects the buttons and an empty list of groups, onLoad
 * resets the record and then loads the groups, and showGroup draws one group and handles its taps.
 * Changes of quantity or option end in showTotal, which computes the price anew from the record.
 * The add button checks that record and hands it to putIntoCart. Protected methods are where a
 * subclass changes how things are counted, priced, labelled and chosen.
 */
interface Options {
  readonly objPro: VProdotto
}

const CARICAMENTO = { t: 'Caricamento dati in corso..' }
const MANCANO_OPZIONI = { t: 'Compila tutte le opzioni obbligatorie' }
const MANCA_TESTO = { t: 'È necessario compilare il box per aggiungere al carrello' }
const NESSUNA_OPZIONE = { t: 'Nessuna opzione disponibile' }
const SCEGLI = { t: 'Scegli un’opzione' }
const NESSUNA = { t: 'Nessuna' }
const VISUALIZZA_PDF = { t: 'VISUALIZZA PDF' }
/**
 * The names after @ must match the keys of the object given to translate, here nome and below
 * prezzo.
 */
const QUANTITA = { t: '@nome: quantità' }
const CADAUNO = { t: 'Prezzo cad.: @prezzo' }

export class ProdottoDettaglio extends screenOf('ProdottoDettaglio', {
  page: page({
    children: {
      header: cartBar(),
      footer: footer({
        children: {
          container: box({
            className: 'p-3',
            children: {
              btnAggiungi: button({
                label: 'Aggiungi al tuo ordine',
                className: 'button-highlight',
                block: true,
                round: true,
              }),
              btnWhatsapp: button({
                label: 'Richiedi Informazioni',
                icon: 'logo-whatsapp',
                block: true,
                round: true,
                visible: false,
              }),
            },
          }),
        },
      }),
      content: content({
        children: {
          pictures: slides(),
          InfoProdotto: box({
            className: 'px-3 pt-3',
            children: {
              txtNome: text({ type: 'h2', className: 'm-0 font-weight-semibold' }),
              txtSottotitolo: text({ type: 'h5', className: 'mt-1 mb-2' }),
              txtDescBreve: text({ type: 'p', className: 'quiet m-0' }),
              txtDescrizione: text({ type: 'p' }),
            },
          }),
          cntAssemblato: list({
            noLines: true,
            children: {
              tplCatOpz: box({
                className: 'px-3 pb-2',
                children: {
                  labelCategoria: text({ type: 'p', className: 'mb-1 mt-2 font-14' }),
                  itmCatOpzione: item({
                    type: 'button',
                    className: 'input-stacked',
                    detail: 'none',
                    children: { label: label({}) },
                  }),
                  QuantitaOpt: quantityButtons(''),
                  lblPrezzoOpt: text({ type: 'p', className: 'm-0 font-13 quiet' }),
                },
              }),
            },
          }),
          QuantitaSemplice: quantityButtons(),
          cntBundle: box({
            className: 'p-3',
            visible: false,
            children: {
              btnPdf: button({ label: 'visualizza opzioni', block: true, outline: true }),
              itmBundle: item({
                className: 'input-stacked text-box',
                children: {
                  fldBundle: plainInput({
                    type: 'textarea',
                    title: 'I prodotti che ti interessano',
                    placeholder: 'Scarica il pdf e inserisci qui i prodotti che ti interessano',
                  }),
                },
              }),
            },
          }),
          cntPrezzo: box({
            className: 'd-flex justify-content-between px-3 py-2',
            children: {
              lblPrezzo: text({ type: 'h6', text: 'Prezzo:' }),
              txtPrezzo: text({ type: 'h6', textColor: 'primary', className: 'font-weight-semibold' }),
            },
          }),
        },
      }),
    },
  }),
}) {
  private readonly actions = new Actions(this.app)
  /**
   * Unset until onLoad. Handlers connected in onBuild may therefore read it only when they are
   * tapped.
   */
  protected prodotto!: VProdotto
  /**
   * Created by onBuild without groups; loadCatOpzioni puts the loaded ones into it. Its loaded
   * flag tells add() whether that has happened.
   */
  private gruppi!: Collection<VCategoriaOpzioni>
  /** What opens the options of each group, by the group's key. */
  private readonly openers = new Map<string | null, { focus(): void }>()

  /** True when customers can tick any number of options. */
  protected get hasVariants(): boolean {
    // Goes into the cart as Varianti, together with the chosen options.
    return false
  }

  override onBuild(): void {
    const { header: top, content: shown, footer: bottom } = this.page
    top.navbar.buttons.cart.btnCarrello.onClick = () => openCarrello(this.app, this.actions)
    bottom.container.btnAggiungi.onClick = () => this.actions.run(() => this.add())
    bottom.container.btnWhatsapp.onClick = () => this.actions.run(() => askShop(this.app, this.prodotto))
    shown.QuantitaSemplice.btnAggiungi.onClick = () => this.changeQuantity(1)
    shown.QuantitaSemplice.btnSottrai.onClick = () => this.changeQuantity(-1)
    shown.cntBundle.btnPdf.onClick = () => this.openDocument()
    // The list is bound while it is still empty. Assigning its collection later is what brings the
    // groups to the screen.
    this.gruppi = listOn(this, VCategoriaOpzioni, shown.cntAssemblato.tplCatOpz, (gruppo, element) =>
      this.showGroup(gruppo, element),
    )
  }

  /**
   * The caller's record is used directly and may still carry choices from an earlier visit, so
   * quantity and options are reset before anything is drawn. showProduct computes the total from
   * these values and has to follow them. It runs before the options are awaited, so the name,
   * pictures and texts don't wait for the network.
   */
  override async onLoad({ objPro }: Options): Promise<void> {
    this.prodotto = objPro
    objPro.assignValue('Quantita', 1)
    // Provisional: showTotal soon replaces it with the price of the chosen options times the
    // quantity.
    objPro.assignValue('Totale', objPro.Prezzo)
    objPro.collOptSelected.clear()
    this.onBack()
    this.showProduct()
    if (!hasOptions(objPro)) return
    await this.actions.fill(this.page.content, () => this.loadCatOpzioni(), CARICAMENTO)
  }

  /**
   * Besides a return from another screen, onLoad and add() call this to bring the cart button up
   * to date.
   */
  override onBack(): void {
    showCart(this.app, this.page.header.navbar.buttons.cart)
  }

  // --- What it is ---

  private showProduct(): void {
    const { app, prodotto } = this
    const { InfoProdotto, QuantitaSemplice, cntAssemblato, cntBundle, pictures } = this.page.content
    const { btnAggiungi, btnWhatsapp } = this.page.footer.container
    const isCustomer = !app.esercente
    const isEnquiry = prodotto.Whatsapp === true
    const isBundle = Boolean(prodotto.FilePdf)
    InfoProdotto.txtNome.innerText = prodotto.Nome ?? ''
    InfoProdotto.txtSottotitolo.innerText = prodotto.Sottotitolo ?? ''
    // Many shops write the same text into both columns.
    const isRepeated = prodotto.DescrizioneSintetica === prodotto.Sottotitolo
    InfoProdotto.txtDescBreve.innerText = isRepeated ? '' : (prodotto.DescrizioneSintetica ?? '')
    InfoProdotto.txtDescrizione.innerText = prodotto.Descrizione ?? ''
    showSlides(pictures, app, 'Prodotto', prodotto)
    // With app.esercente set, neither button shows. Otherwise exactly one does, and Whatsapp
    // decides which.
    btnAggiungi.visible = isCustomer && !isEnquiry
    btnWhatsapp.visible = isCustomer && isEnquiry
    cntBundle.visible = isBundle
    // An empty CtaPdf falls back to the standard words too, which ?? would not do.
    cntBundle.btnPdf.label = prodotto.CtaPdf || translatorOf(app)(VISUALIZZA_PDF)
    cntBundle.itmBundle.visible = isCustomer && !isEnquiry
    // Options disappear only for a customer who can merely enquire. With app.esercente set they
    // stay visible even then.
    cntAssemblato.visible = hasOptions(prodotto) && !(isCustomer && isEnquiry)
    // A bundle has no counter, because the customer writes what he wants into the text box.
    QuantitaSemplice.visible = isCustomer && !isEnquiry && !isBundle && this.isCounted(prodotto)
    this.showTotal()
  }

  private showTotal(): void {
    const { prodotto } = this
    const { QuantitaSemplice, cntPrezzo } = this.page.content
    // The multiplication happens in cents and the conversion to euro comes last: 990 cents times 3
    // pieces is 2970, which becomes 29.70 euro. The result is also stored on the record, and the
    // visibility below depends on it.
    prodotto.Totale = toEuro(this.priceOf(prodotto) * (prodotto.Quantita ?? 1))
    QuantitaSemplice.Qta.innerText = String(prodotto.Quantita ?? 1)
    cntPrezzo.txtPrezzo.innerText = euro(prodotto.Totale)
    // What gets its price from an option doesn't cost nothing before that is chosen.
    cntPrezzo.visible = prodotto.MostraPrezzo === true && !(prodotto.Assemblato && prodotto.Totale === 0)
  }

  /**
   * Decides only whether the counter is shown. Where it is hidden, nothing on this page changes
   * Quantita, so it stays at the 1 set by onLoad.
   */
  protected isCounted({ Assemblato, Tipo }: VProdotto): boolean {
    return !Assemblato || Tipo === vlTipoAssemblato.Fisso
  }

  /** The price of one piece in cents. */
  protected priceOf(prodotto: VProdotto): number {
    return unitPrice(prodotto, chosenOptions(prodotto))
  }

  private changeQuantity(step: number): void {
    // Never falls below one piece: a tap on minus at 1 gives max(1, 0), which is 1. There is no
    // upper limit here.
    this.prodotto.Quantita = Math.max(1, (this.prodotto.Quantita ?? 1) + step)
    this.showTotal()
  }

  private async openDocument(): Promise<void> {
    const address = pictureOf(this.app, 'Prodotto', this.prodotto.FilePdf)
    // Without an address for the document, the tap does nothing.
    if (address) await this.app.open(address, '_blank')
  }

  // --- Options ---

  private async loadCatOpzioni(): Promise<void> {
    // showGroup goes through collOpzioni without awaiting it, so the options have to arrive
    // together with their groups.
    const gruppi = await VCategoriaOpzioni.loadCollection(
      this.app,
      { IDProdotto: this.prodotto.Codice },
      { orderBy: 'Nome', childLevel: 1 },
    )
    // This has to finish before the groups reach the list, because showGroup reads the selection
    // while it draws. In the other order a group could ask for a choice that has already been
    // made.
    await this.prodotto.loadOptSelected(gruppi)
    this.gruppi.collection = gruppi
    // Needed even though each drawn group calls it too: a product may turn out to have no groups
    // at all.
    this.showTotal()
  }

  /**
   * Returns a new array, so chooseOption can remove options from collOptSelected while it goes
   * through the result.
   */
  protected chosenIn({ Codice }: VCategoriaOpzioni): VOpzione[] {
    return [...this.prodotto.collOptSelected].filter(({ IDCategoriaOpzione }) =>
      sameKey(IDCategoriaOpzione, Codice),
    )
  }

  private showGroup(
    gruppo: VCategoriaOpzioni,
    element: ProdottoDettaglio['page']['content']['cntAssemblato']['tplCatOpz'],
  ): void {
    const { labelCategoria, itmCatOpzione, QuantitaOpt, lblPrezzoOpt } = element
    // add() uses this to move the focus to a mandatory group that is still empty.
    this.openers.set(gruppo.Codice, itmCatOpzione)
    const translate = translatorOf(this.app)
    // A single fixed option is enough to lock the whole group.
    const isFixed = [...gruppo.collOpzioni].some(({ Fisso }) => Fisso)
    QuantitaOpt.visible = !this.app.esercente && this.canTakeSeveral(gruppo)
    // Redraws everything in the group that depends on the choice, and then the total. It runs once
    // at the start and again after each change.
    const show = (): void => {
      const chosen = this.chosenIn(gruppo)
      itmCatOpzione.label.innerText =
        chosen.map((option) => this.labelOf(option)).join(', ') || translate(SCEGLI)
      // These are portions of the option, and not pieces of the product.
      QuantitaOpt.label.innerText = translate(QUANTITA, { nome: chosen[0]?.Nome ?? gruppo.Nome })
      QuantitaOpt.Qta.innerText = String(gruppo.QtaOpt ?? 1)
      // Looking at the first option is enough, because the price of one piece is shown only beside
      // the counter, and a group with a counter holds at most one option.
      const price = chosen[0]?.Prezzo ?? 0
      lblPrezzoOpt.visible = QuantitaOpt.visible && price > 0
      lblPrezzoOpt.innerText = translate(CADAUNO, { prezzo: euro(price) })
      this.showTotal()
    }
    const changeQuantity = (step: number): void => {
      // The count lives on the group as well as on the option, so it survives a change of option:
      // with QtaOpt at 3, the next option chosen also starts at 3.
      gruppo.assignValue('QtaOpt', Math.max(1, (gruppo.QtaOpt ?? 1) + step))
      for (const option of this.chosenIn(gruppo)) option.assignValue('Quantita', gruppo.QtaOpt)
      show()
    }
    labelCategoria.innerText = `${gruppo.Nome ?? ''}${gruppo.Obbligatorio ? ' *' : ''}`
    // Otherwise a screen reader would call each of them "Scegli un’opzione".
    itmCatOpzione.setAttribute('aria-labelledby', `${labelCategoria.id} ${itmCatOpzione.label.id}`)
    QuantitaOpt.btnAggiungi.onClick = () => changeQuantity(1)
    QuantitaOpt.btnSottrai.onClick = () => changeQuantity(-1)
    show()
    // A locked group is still drawn, with its option and price, but a tap on it opens nothing.
    if (isFixed) return
    itmCatOpzione.onClick = () =>
      this.actions.run(async () => {
        // The redraw has to wait for the answer, since only then has the selection changed. After
        // a cancelled dialog it draws the same state again.
        await this.chooseOption(gruppo)
        show()
      })
  }

  /** The option's name, with its price where that counts. */
  protected labelOf({ NomePrezzo }: VOpzione): string {
    return NomePrezzo ?? ''
  }

  /** Whether the customer can take the same option several times. */
  protected canTakeSeveral({ QtaVisibile }: VCategoriaOpzioni): boolean {
    return this.prodotto.Tipo === vlTipoAssemblato.Variabile && QtaVisibile === true
  }

  private async chooseOption(gruppo: VCategoriaOpzioni): Promise<void> {
    const { collOptSelected } = this.prodotto
    const before = this.chosenIn(gruppo)
    const chosen = await this.askForOptions(gruppo, before)
    // Undefined means cancelled and leaves the selection alone. An empty array is an answer too:
    // it clears the group.
    if (!chosen) return
    // Old options go first. If the customer confirms the same option, removing it after adding
    // would leave the group empty.
    for (const option of before) collOptSelected.remove(option)
    for (const option of chosen) {
      // The option takes the group's name along, since chosenOptions passes on only options and
      // not their groups.
      option.assignValue('DescCategoria', gruppo.Nome)
      option.assignValue('Quantita', gruppo.QtaOpt)
      // The option still belongs to its group's collOpzioni, so the selection only refers to it.
      collOptSelected.add(option, { takeOwnership: false })
    }
  }

  /** Lets the customer choose at most one option of a group. Nothing when he cancels. */
  protected async askForOptions(
    { Nome, Obbligatorio, collOpzioni }: VCategoriaOpzioni,
    [before]: readonly VOpzione[],
  ): Promise<readonly VOpzione[] | undefined> {
    // A null row stands for choosing nothing. It is offered only in an optional group that has
    // options; an empty group shows the message for no options instead.
    const options: (VOpzione | null)[] = [...collOpzioni]
    const answer = await choose(this.app, {
      title: { t: Nome ?? '' },
      rows: Obbligatorio || options.length === 0 ? options : [null, ...options],
      label: (option) => (option ? this.labelOf(option) : translatorOf(this.app)(NESSUNA)),
      // With nothing chosen, before is undefined and becomes null, which marks the row for no
      // choice.
      isChosen: (option) => option === (before ?? null),
      empty: NESSUNA_OPZIONE,
    })
    // Keeps three outcomes apart: undefined for a cancelled dialog, an empty array for the null
    // row, and one option otherwise.
    return answer === undefined ? undefined : answer ? [answer] : []
  }

  // --- Into the cart ---

  private async add(): Promise<void> {
    const { app, prodotto } = this
    // Trimmed, so a text of nothing but spaces counts as missing.
    const testo = String(this.page.content.cntBundle.itmBundle.fldBundle.value ?? '').trim()
    // A lost connection may have kept the options back when the screen opened.
    if (hasOptions(prodotto) && !this.gruppi.loaded) await this.loadCatOpzioni()
    // Finds the first mandatory group without a choice, in the order of the list.
    const missing = [...this.gruppi].find(
      (gruppo) => gruppo.Obbligatorio && this.chosenIn(gruppo).length === 0,
    )
    // A product with a PDF needs the text and is not held up by missing options. For other
    // products it is the reverse.
    if (prodotto.FilePdf && !testo) return showMessage(app, MANCA_TESTO)
    if (!prodotto.FilePdf && missing) {
      await showMessage(app, MANCANO_OPZIONI)
      // The focus moves only after the message has been dealt with, and lands on the group to be
      // filled in.
      return this.openers.get(missing.Codice)?.focus()
    }
    // TestoBundle is left out entirely for a product without a PDF, rather than sent empty.
    await putIntoCart(app, prodotto, {
      Quantita: prodotto.Quantita ?? 1,
      options: chosenOptions(prodotto),
      Varianti: this.hasVariants,
      ...(prodotto.FilePdf ? { TestoBundle: testo } : {}),
    })
    this.onBack()
  }
}

/**
 * Turns the chosen records into plain objects, for the price as well as for the cart. An option
 * without a quantity counts once, as when its group's QtaOpt was never set.
 */
export function chosenOptions({ collOptSelected }: VProdotto): Addition['options'] {
  return Array.from(collOptSelected, ({ Codice, Nome, Prezzo, DescCategoria, Quantita }) => ({
    Codice,
    Nome,
    Prezzo,
    DescCategoria,
    Quantita: Quantita ?? 1,
  }))
}
