// A customer's points: how many he has, what he can get for them, and how he has earned them.

import {
  box,
  button,
  content,
  image,
  item,
  label,
  list,
  page,
  screenOf,
  text,
  translatorOf,
} from '../../../runtime'
import type { Collection } from '../../../runtime'
import { formatData } from '../../library/dates'
import { formatNumToLocal } from '../../library/numbers'
import { Utente } from '../../data/accounts/utente'
import { PuntoOrdine } from '../../data/orders/puntoOrdine'
import { pointsRule, pointsText, VPremio } from '../../data/promotions/premio'
import { Actions } from '../shared/actions'
import { emptyState, fillList, showLogo } from '../shared/emptyState'
import { CARICAMENTO } from '../shared/messages'
import { showPicture } from '../shared/pictures'
import { listOn, Pages } from '../shared/rows'
import { topBar } from '../shared/topBar'

const FINO_AL = { t: 'Fino al @data' }
/**
 * One point has a text of its own, so a translation can tell singular from plural.
 */
const UN_PT = { t: '1 pt' }
const PT = { t: '@n pt' }
/**
 * Takes the place of the order number in the history, on rows that have none.
 */
const SALDO = { t: 'Saldo punti' }
const CARICAMENTO_STORICO = { t: 'Caricamento storico in corso..' }

/**
 * Shows the balance of points and the prizes on offer. The prizes arrive in pages and the balance
 * in a call of its own; the headings wait for both. The history is a separate screen, opened by
 * the button.
 */
export class FidelityCard extends screenOf('FidelityCard', {
  page: page({
    children: {
      header: topBar('Fidelity Card'),
      content: content({
        children: {
          cntDesc: box({
            className: 'text-center p-3',
            children: {
              imgLogo: image({ className: 'big-logo', width: 200, visible: false }),
              lblSaldoPunti: text({ type: 'h5', text: 'Il tuo saldo punti attuale', visible: false }),
              txtSaldoPunti: text({ type: 'h1', textColor: 'primary' }),
              btnStorico: button({ label: 'Storico punti', clear: true, size: 'small' }),
              txtDescFidelity: text({ type: 'p', className: 'quiet font-13' }),
            },
          }),
          lblPremi: text({ type: 'h6', text: 'Premi in palio', className: 'px-3', visible: false }),
          cntPremi: list({
            noLines: true,
            children: {
              tplPremio: item({
                wrapText: true,
                children: {
                  imgPremio: box({ className: 'picture product-picture' }),
                  lblDesc: label({
                    children: {
                      txtDescrizione: text({ type: 'h6' }),
                      txtDisponibilita: text({ type: 'p', className: 'font-13' }),
                    },
                  }),
                  txtPunti: text({ type: 'span', className: 'font-weight-bold text-nowrap' }),
                },
              }),
            },
          }),
          txtNoData: text({
            type: 'h6',
            className: 'quiet text-center p-3',
            text: "Attualmente non c'è nessun premio attivo disponibile",
            visible: false,
          }),
        },
      }),
    },
  }),
}) {
  private readonly actions = new Actions(this.app)
  /**
   * The rows of the list. onLoad also reads its length to tell whether there are prizes.
   */
  private premi!: Collection<VPremio>
  /**
   * Fetches the prizes into premi page by page. It is built on that collection, so onBuild has to
   * create premi first.
   */
  private pages!: Pages<VPremio>

  override onBuild(): void {
    const { cntDesc, cntPremi } = this.page.content
    // Opens the other screen of this module by its design name, so the string must stay equal to
    // the name given to screenOf there.
    cntDesc.btnStorico.onClick = () => this.actions.open('StoricoPunti')
    this.premi = listOn(this, VPremio, cntPremi.tplPremio, (premio, row) => {
      showPicture(row.imgPremio, this.app, 'Premio', premio.Immagine)
      row.lblDesc.txtDescrizione.innerText = premio.Descrizione ?? ''
      row.lblDesc.txtDisponibilita.innerText = translatorOf(this.app)(FINO_AL, {
        data: formatData(premio.DataA!, 'DD/MM/YY'),
      })
      // Missing points count as 0. So null gives "0 pt", 1 takes the singular text, and 250 gives
      // "250 pt".
      const n = premio.Punti ?? 0
      row.txtPunti.innerText = translatorOf(this.app)(n === 1 ? UN_PT : PT, { n })
    })
    this.pages = new Pages(this.premi, (page) => VPremio.offered(this.app, page))
  }

  override async onLoad(): Promise<void> {
    const { app } = this
    const { cntDesc, lblPremi, txtNoData } = this.page.content
    showLogo(app, cntDesc.imgLogo)
    // Known without waiting, so it is written before the load starts and can be read meanwhile.
    cntDesc.txtDescFidelity.innerText = pointsRule(app)
    const load = async (): Promise<void> => {
      // Both requests start together, and the lines below run only when both have succeeded. If
      // either fails, the headings stay hidden and no balance is written, so a missing balance
      // never looks like zero points.
      const [saldo] = await Promise.all([Utente.getSaldoPunti(app), this.pages.begin()])
      cntDesc.lblSaldoPunti.visible = true
      lblPremi.visible = true
      cntDesc.txtSaldoPunti.innerText = pointsText(app, saldo)
      // Has to come after the first page has arrived: before that the collection is empty whether
      // or not there are prizes. It is set both ways, so a later load with prizes hides the text
      // again.
      txtNoData.visible = this.premi.length === 0
    }
    await this.actions.fill(this.page.content, load, CARICAMENTO)
  }
}

/**
 * The list of movements behind the balance, one row for each. The left side of a row names the
 * order and its date, the right side the points, the order's total and whether a prize was
 * collected.
 */
export class StoricoPunti extends screenOf('StoricoPunti', {
  page: page({
    children: {
      header: topBar('Storico punti'),
      content: content({
        children: {
          lstOrdini: list({
            children: {
              tplOrdine: item({
                children: {
                  lblOrdine: label({
                    children: {
                      txtNumOrdine: text({ type: 'span', className: 'd-block font-weight-semibold' }),
                      txtDataOrdine: text({ className: 'd-block font-13 quiet' }),
                    },
                  }),
                  cntRight: box({
                    className: 'text-right',
                    children: {
                      txtPunti: text({ type: 'span', className: 'd-block font-weight-semibold' }),
                      txtTotale: text({ className: 'd-block font-13 quiet' }),
                      txtPremio: text({ text: 'Premio ritirato', className: 'd-block font-13' }),
                    },
                  }),
                },
              }),
            },
          }),
          cntNoOrdini: emptyState('In questa pagina potrai visualizzare lo storico dei tuoi punti.'),
        },
      }),
    },
  }),
}) {
  private readonly actions = new Actions(this.app)
  /**
   * Created in onBuild together with its row template, then filled by onLoad through fillList.
   */
  private punti!: Collection<PuntoOrdine>

  override onBuild(): void {
    const { tplOrdine } = this.page.content.lstOrdini
    this.punti = listOn(this, PuntoOrdine, tplOrdine, (punto, { lblOrdine, cntRight }) => {
      const punti = punto.Punti ?? 0
      // Order 57 reads "#57". A row without a number belongs to no order and is labelled as
      // balance instead.
      lblOrdine.txtNumOrdine.innerText = punto.NumOrdine
        ? `#${punto.NumOrdine}`
        : translatorOf(this.app)(SALDO)
      // Without a date the line is emptied, so the formatter is never called with a missing value.
      lblOrdine.txtDataOrdine.innerText = punto.DataOrdine
        ? formatData(punto.DataOrdine, 'DD/MM/YYYY HH:mm')
        : ''
      cntRight.txtPunti.innerText = String(punti)
      // The assignment replaces the whole class name, so the two classes from the design are
      // repeated here; a change there has to be made here too. 12 points get is-earned, while -50
      // and also 0 get is-spent.
      cntRight.txtPunti.className = `d-block font-weight-semibold ${punti > 0 ? 'is-earned' : 'is-spent'}`
      // A total of 0 is treated like a missing one: both show "-" and not an amount.
      cntRight.txtTotale.innerText = punto.TotOrdine ? `${formatNumToLocal(punto.TotOrdine, true)} €` : '-'
      // The words are fixed in the design. A row shows them only if it carries the key of a prize.
      cntRight.txtPremio.visible = Boolean(punto.IDPremio)
    })
  }

  override async onLoad(): Promise<void> {
    const { app } = this
    // The empty state is handed over with the rows, so a customer without movements reads an
    // explanation, not a blank page.
    const list = { rows: this.punti, empty: this.page.content.cntNoOrdini }
    const load = (): Promise<void> =>
      fillList(app, list, ({ maxRows, offset }) => PuntoOrdine.storico(app, maxRows, offset))
    await this.actions.fill(this.page.content, load, CARICAMENTO_STORICO)
  }
}
