// Further parts of an order: notes, a gift, a reward for points, a coupon, an invoice.

import { box, button, Collection, input, item, text, translatorOf } from '../../../../runtime'
import type { ElementOf, IonInput, Session } from '../../../../runtime'
import type { Esito } from '../../../library/esitoFx'
import { isReservation } from '../../../session/cart'
import { keepCheckout } from '../../../session/checkout'
import { noteStep } from '../../../session/diary'
import { vlTipoConsegna } from '../../../valueLists/app'
import { Utente } from '../../../data/accounts/utente'
import { DatiOrdine } from '../../../data/orders/checkout/datiOrdine'
import { DATI_FATTURAZIONE } from '../../../data/orders/checkout/orderRequest'
import { pointsRule, pointsText, VPremio } from '../../../data/promotions/premio'
import type { Actions } from '../../shared/actions'
import { choose } from '../../shared/choice'
import { formField, pressWithEnter, switchRow } from '../../shared/forms'
import { ATTENDI, showMessage } from '../../shared/messages'
import { SHORT, whileAsking } from '../../shared/waits'
import { pictureOf } from '../../shared/pictures'
import { band, detailRow, showDetail } from '../parts'
import type { Carrello } from './checkout'

/**
 * Holds for the two notes made by `note`. The message for a gift is a text area as well, but has
 * no such limit.
 */
const LONGEST_NOTE = 599
/**
 * The icon that takes the place of the button's label while the typed code is the applied one.
 */
const COUNTS = 'checkmark-circle'
/** A single one. Without the blank it is the menu's entry for all of them, which has other English words. */
const UN_COUPON = 'Coupon '

/**
 * This and the next text head the two notes of a delivery. The two after them take their place for
 * a reservation.
 */
const PER_FATTORINI = {
  t: 'Campanello poco visibile, Cognome alternativo o Dati mancanti? Comunica eventuali note ai fattorini in modo che la consegna sia puntuale',
}
const PER_NEGOZIO = { t: 'Non hai trovato qualche prodotto?<br>Richiedilo qui.' }
const PREFERENZE = {
  t: 'Puoi indicare una data e un orario di preferenza.<br>Indica ulteriori preferenze.',
}
const DUBBI = { t: 'Per qualsiasi dubbio o informazione scrivi qui.' }
const APPLICA = { t: 'Applica' }
/**
 * The button then shows just an icon, so its title has to say this in words.
 */
const APPLICATO = { t: 'Coupon applicato' }
const PREMI = { t: 'Premi disponibili' }
const NESSUN_PREMIO = { t: 'Nessun premio disponibile' }

/**
 * Also gives `linkText` the type of the element it takes.
 */
const note = (title: string) => formField({ label: title, type: 'textarea', maxLength: LONGEST_NOTE })

/** The fields have the names of the checkout's columns. */
export const extras = () =>
  box({
    children: {
      Note: box({
        className: 'px-3 py-3',
        children: { NotaOrdine: note('Note'), NotaAltriProdotti: note('Altri prodotti') },
      }),
      Altro: box({
        children: {
          heading: band('ALTRO'),
          Regalo: switchRow(
            "Se è un regalo, seleziona l'opzione ed inserisci i dati del destinatario",
            'vyk-regalo',
          ),
          destinatario: box({
            className: 'form-grid px-3 pb-3',
            visible: false,
            children: {
              NomeRegalo: formField({ label: 'Nome *', width: 'half' }),
              CognomeRegalo: formField({ label: 'Cognome *', width: 'half' }),
              Telefono: formField({ label: 'Telefono', type: 'tel' }),
              MessaggioRegalo: formField({ label: 'Messaggio regalo', type: 'textarea' }),
            },
          }),
        },
      }),
      Premio: box({
        visible: false,
        children: {
          heading: band('PREMIO'),
          saldo: box({
            className: 'd-flex justify-content-between align-items-center px-3 pt-3',
            children: {
              text: text({ type: 'span', text: 'Il tuo saldo punti attuale:' }),
              txtSaldoPunti: text({ type: 'h6', className: 'm-0 font-weight-semibold' }),
            },
          }),
          txtSogliaSpesa: text({ type: 'p', className: 'px-3 font-13 quiet' }),
          itmScegliPremio: detailRow('vyk-regalo', 'Premio', 'Puoi scegliere un premio!'),
          btnClearPremio: button({
            label: 'Togli il premio',
            clear: true,
            size: 'small',
            className: 'd-block mx-auto',
            visible: false,
          }),
        },
      }),
      Coupon: box({
        className: 'px-3 pt-3',
        children: {
          caption: text({ text: UN_COUPON, className: 'd-block font-14' }),
          itmCoupon: item({
            type: 'default',
            className: 'input-stacked',
            children: {
              fldCoupon: input({ type: 'text', title: UN_COUPON, autocomplete: 'off' }),
              btnApplicaCoupon: button({ label: 'APPLICA', clear: true, size: 'small', visible: false }),
            },
          }),
        },
      }),
      Fattura: box({
        children: {
          Fattura: switchRow('Desideri la fattura?'),
          cntDatiFatturazione: box({
            className: 'form-grid px-3',
            visible: false,
            children: {
              RagSoc: formField({ label: 'Ragione sociale *', autocomplete: 'organization' }),
              PIva: formField({ label: 'Partita IVA/Codice Fiscale *' }),
              CodSDI: formField({ label: 'Codice SDI *', width: 'half' }),
              Pec: formField({ label: 'Pec *', type: 'email', width: 'half' }),
              IndirizzoFatt: formField({ label: 'Indirizzo *' }),
              CittaFatt: formField({ label: 'Città *', width: 'half' }),
              PvFatt: formField({ label: 'Prov. *', width: 'quarter' }),
              CapFatt: formField({ label: 'CAP *', width: 'quarter' }),
            },
          }),
        },
      }),
    },
  })

/**
 * The names in these lists serve twice, as keys of the elements on the page and as columns of
 * `DatiOrdine`. Both sides must keep the same spelling.
 */
const NOTE = ['NotaOrdine', 'NotaAltriProdotti'] as const
const DESTINATARIO = ['NomeRegalo', 'CognomeRegalo', 'Telefono', 'MessaggioRegalo'] as const
/**
 * What a gift can't do without. Telephone and message may stay empty, but are cleared with the
 * rest when the gift is given up.
 */
const NOME_DESTINATARIO = ['NomeRegalo', 'CognomeRegalo'] as const

/** Typed texts are stored in the session's checkout. For everything that changes the price, the cloud is asked. */
export class Extras {
  /**
   * Holds the one record of the checkout, so that fields and columns can be linked. `open` puts
   * the record in.
   */
  private readonly dati: Collection<DatiOrdine>
  /**
   * The rewards that the customer has enough points for, as `showRewards` last found them.
   * `chooseReward` offers these without asking again.
   */
  private premi: readonly VPremio[] = []
  private readonly shown: Carrello['page']['content']['Extra']

  /**
   * Connects the handlers and prepares the links, but shows no data yet. That begins with `open`,
   * which the checkout calls whenever it fills its page.
   */
  constructor(
    private readonly checkout: Carrello,
    actions: Actions,
  ) {
    this.shown = checkout.page.content.Extra
    const { Altro, Premio, Coupon, Fattura } = this.shown
    const { fldCoupon, btnApplicaCoupon } = Coupon.itmCoupon
    this.dati = checkout.addPart(new Collection<DatiOrdine>(checkout, { name: 'dmDatiOrdine' }))
    this.dati.setRowClass(DatiOrdine)
    this.dati.onBind = () => this.link()
    // `clearUnless` reads the record and not the switch, so it relies on the linked column having
    // the new value when `onChange` comes.
    Altro.Regalo.field.onChange = () => this.clearUnless('Regalo', DESTINATARIO)
    Fattura.Fattura.field.onChange = () => {
      // The box for a gift follows its column by a link. This one has no such link, so it is shown
      // and hidden by hand, here and in `open`.
      Fattura.cntDatiFatturazione.visible = this.record.Fattura === true
      this.clearUnless('Fattura', DATI_FATTURAZIONE)
    }
    Premio.itmScegliPremio.onClick = () => actions.run(() => this.chooseReward())
    // Needs no `actions.run`, because giving up a reward changes the record and the row without a
    // request.
    Premio.btnClearPremio.onClick = () => this.useReward(null)
    // With each typed character the button may have to change between the tick and "Applica".
    fldCoupon.onInput = () => this.showCoupon()
    btnApplicaCoupon.onClick = () => actions.run(() => this.applyCoupon())
    pressWithEnter(fldCoupon, btnApplicaCoupon)
  }

  /** Shows the checkout as the customer has left it. */
  open(): void {
    const { Note, Altro, Coupon, Fattura } = this.shown
    const translate = translatorOf(this.session)
    const isToBook = isReservation(this.session)
    // Set again at each opening, so that the fields show the record the session has now.
    this.dati.document = this.record
    // Written as HTML because some of these texts contain line breaks as tags.
    Note.NotaOrdine.caption.innerHTML = translate(isToBook ? PREFERENZE : PER_FATTORINI)
    Note.NotaAltriProdotti.caption.innerHTML = translate(isToBook ? DUBBI : PER_NEGOZIO)
    // A reservation has no gift, invoice or coupon, and its two notes ask for other things.
    Altro.visible = !isToBook
    Fattura.visible = !isToBook
    Fattura.cntDatiFatturazione.visible = this.record.Fattura === true
    // The strict comparison hides the coupon also when there is no active app or its setting is
    // null.
    Coupon.visible = this.session.appAttiva?.MdlCoupon === true && !isToBook
  }

  /** Rewards can only be chosen with a delivery at home. The customer's points are always shown. */
  async showRewards(): Promise<void> {
    const { session, record } = this
    // Leaves before `Premio` is made visible, so apps without the points programme and
    // reservations keep it hidden.
    if (!session.appAttiva?.FidelityAttiva || isReservation(session)) return
    const { Premio } = this.shown
    const isDomicilio = record.TipoConsegna === vlTipoConsegna.Domicilio
    // Both are asked for at once, and neither without need: a guest has 0 points, and without
    // delivery at home the list is empty.
    const [saldo, premi] = await Promise.all([
      session.utente?.Codice ? Utente.getSaldoPunti(session) : 0,
      isDomicilio ? VPremio.offered(session) : [],
    ])
    Premio.visible = true
    Premio.saldo.txtSaldoPunti.innerText = pointsText(session, saldo)
    Premio.txtSogliaSpesa.innerText = pointsRule(session)
    // With a balance of 50, rewards for 10 and 50 points stay and one for 60 drops out. A reward
    // without points counts as 0 and stays too.
    this.premi = [...premi].filter(({ Punti }) => (Punti ?? 0) <= saldo)
    Premio.itmScegliPremio.visible = this.premi.length > 0
    // Looks for the earlier choice among the new rewards. If it has become too expensive, or the
    // kind of delivery has changed, null takes it out of the order.
    this.useReward(this.premi.find(({ Codice }) => Codice === this.record.IDPremio) ?? null)
  }

  /** A typed code counts without a tap on "Applica". False when it was refused, and the customer has read why. */
  async useTypedCoupon(): Promise<boolean> {
    const { CodCoupon, CodApplicato, IDCoupon } = this.record
    // Nothing to do for a blank field or for a code that already counts. A code changed after it
    // was applied differs from `CodApplicato` and goes on to be applied.
    if (!CodCoupon?.trim() || (IDCoupon && CodCoupon === CodApplicato)) return true
    await this.applyCoupon()
    // The record tells the result: after a refusal there is no `IDCoupon` in it.
    return Boolean(this.record.IDCoupon)
  }

  /** The fields that an invoice or a gift can't do without, if the customer wants one. */
  neededFor(wish: 'Fattura' | 'Regalo'): { row: IonInput; chosen: string }[] {
    // Gives pairs of field and content, which `leadToGap` searches in order for the first empty
    // content. Without the wish the list is empty and can't hold anybody up.
    const { scelte } = this.record
    const { cntDatiFatturazione } = this.shown.Fattura
    const { destinatario } = this.shown.Altro
    if (!scelte[wish]) return []
    // An invoice needs each of its fields, a gift just the two names.
    return wish === 'Fattura'
      ? DATI_FATTURAZIONE.map((name) => ({
          row: cntDatiFatturazione[name].item.field,
          chosen: scelte[name],
        }))
      : NOME_DESTINATARIO.map((name) => ({ row: destinatario[name].item.field, chosen: scelte[name] }))
  }

  private get session(): Session {
    return this.checkout.app
  }

  /**
   * Read from the session at each use and not kept, so a new checkout is followed at once. There
   * must be one whenever this is called.
   */
  private get record(): DatiOrdine {
    return this.session.doDatiOrdine!
  }

  /**
   * Runs when `dati` is bound, and ties each element to the column it shows and fills.
   */
  private link(): void {
    const { Note, Altro, Coupon, Fattura } = this.shown
    const { dati } = this
    dati.linkElementToColumn('Regalo', Altro.Regalo.field, 'checked')
    // The same column moves the switch and shows the recipient's fields, so that box needs no
    // handler of its own.
    dati.linkElementToColumn('Regalo', Altro.destinatario, 'visible')
    dati.linkElementToColumn('Fattura', Fattura.Fattura.field, 'checked')
    // Not linked by `linkText`, which would replace the `onInput` that keeps the coupon's button
    // up to date.
    dati.linkElementToColumn('CodCoupon', Coupon.itmCoupon.fldCoupon)
    for (const name of NOTE) this.linkText(name, Note[name])
    for (const name of DESTINATARIO) this.linkText(name, Altro.destinatario[name])
    for (const name of DATI_FATTURAZIONE) this.linkText(name, Fattura.cntDatiFatturazione[name])
  }

  private linkText(name: string, { item: { field } }: ElementOf<typeof note>): void {
    this.dati.linkElementToColumn(name, field)
    // Stored at each input, not just when the field is left, so that little typing is lost if the
    // app is closed.
    field.onInput = () => keepCheckout(this.session)
  }

  private clearUnless(name: 'Regalo' | 'Fattura', columns: readonly (keyof DatiOrdine)[]): void {
    // With `Regalo` off, the four columns of the recipient become null, so no hidden text goes
    // along with the order. With it on, nothing is touched.
    if (!this.record[name]) Object.assign(this.record, Object.fromEntries(columns.map((key) => [key, null])))
  }

  // --- Rewards ---

  private async chooseReward(): Promise<void> {
    // Opens at once, since the rewards are already there.
    const premio = await choose(this.session, {
      title: PREMI,
      rows: this.premi,
      label: (each) => this.describe(each),
      picture: ({ Immagine }) => pictureOf(this.session, 'Premio', Immagine),
      isChosen: ({ Codice }) => Codice === this.record.IDPremio,
      empty: NESSUN_PREMIO,
    })
    // Closing the list keeps the present reward. It is given up with `btnClearPremio`.
    if (!premio) return
    this.useReward(premio)
    noteStep(this.session, 'Premio', this.describe(premio))
  }

  /**
   * Key, description, row and button change together here, both for a new reward and, with null,
   * for none. Setting the key elsewhere would leave the page showing another reward.
   */
  private useReward(premio: VPremio | null): void {
    const { itmScegliPremio, btnClearPremio } = this.shown.Premio
    this.record.IDPremio = premio?.Codice ?? null
    this.record.DescPremio = premio && this.describe(premio)
    showDetail(itmScegliPremio, this.record.DescPremio)
    btnClearPremio.visible = premio !== null
  }

  /** "Pizza - 10 punti" */
  private describe({ Descrizione, Punti }: VPremio): string {
    // Missing points count as 0, as in the filter of `showRewards`.
    return `${Descrizione ?? ''} - ${pointsText(this.session, Punti ?? 0)}`
  }

  // --- Coupon ---

  /** A tick stands beside the code that counts. Another one can be applied, and without one the coupon is given up. */
  showCoupon(): void {
    const { fldCoupon, btnApplicaCoupon } = this.shown.Coupon.itmCoupon
    const { IDCoupon, CodApplicato } = this.record
    const translate = translatorOf(this.session)
    // Compares what stands in the field now with the code that was applied. If "ABC" was applied,
    // "ABC" gets the tick, while "ABCD" brings back "Applica".
    const counts = Boolean(IDCoupon) && fldCoupon.value === CodApplicato
    // Stays visible for an emptied field as long as a coupon counts, since a tap is then the way
    // to give it up.
    btnApplicaCoupon.visible = Boolean(IDCoupon || fldCoupon.value)
    // Label, icon and title are set in both cases, so that nothing remains of the state before.
    btnApplicaCoupon.label = counts ? '' : translate(APPLICA)
    btnApplicaCoupon.icon = counts ? COUNTS : null
    btnApplicaCoupon.title = counts ? translate(APPLICATO) : ''
  }

  private async applyCoupon(): Promise<void> {
    const { session, record } = this
    // Kept outside `apply`, so that an answer already received outlasts a further run in which
    // `applicaCoupon` gives none.
    let answer: Esito | undefined
    const apply = async (): Promise<Esito | undefined> => {
      // A blank code means giving up the coupon, so it is removed before the cloud is asked.
      if (!record.CodCoupon?.trim()) record.removeCoupon()
      // A refused code has left the field when the network interrupts the rest, and is asked for no more.
      answer = (await record.applicaCoupon()) ?? answer
      // Calls `refresh` and not `recalculate`, which may show a message about a lost coupon
      // itself. The customer would then read two.
      await this.checkout.refresh()
      return answer
    }
    const esito = await whileAsking(session, ATTENDI, apply, { patience: SHORT })
    // Shown after the wait has ended. No answer at all gives no message.
    if (esito && !esito.EsitoBool) await showMessage(session, esito.Testo)
  }
}
