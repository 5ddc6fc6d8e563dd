// The merchant's part of the summary. He sees who gets the order and what has to be paid, can call or find the
// customer, and changes the state.

import type { TranslatableText } from '../../../../common/texts'
import { box, button, text, translatorOf } from '../../../../runtime'
import type { ElementOf, Session } from '../../../../runtime'
import { untilDone } from '../../../session/untilDone'
import { vlStatoOrdine, vlTipoConsegna } from '../../../valueLists/app'
import type { Ordine } from '../../../data/orders/ordine'
import { OrdineNegozio } from '../../../data/orders/ordineNegozio'
import { isPaidByCard, statesToChoose } from '../../../data/orders/orderState'
import type { Actions } from '../../shared/actions'
import { choose } from '../../shared/choice'
import { ATTENDI, showMessage } from '../../shared/messages'
import { whileSaving } from '../../shared/waits'
import { callNumber, openDirections } from '../../shared/outside'
import { dayName, euro } from '../parts'

const {
  Nuovo,
  InLavorazione,
  Spedito,
  Chiuso,
  PrenotazioneAperta,
  PrenotazioneAccettata,
  PrenotazioneRifiutata,
} = vlStatoOrdine

const STATO = { t: "Stato dell'ordine" }
const NESSUNO = { t: 'Nessuno stato disponibile' }
const RIFIUTA = { t: 'Rifiuta' }
const ANNULLA = { t: 'Annulla' }
const GIA_CAMBIATO = { t: "Lo stato dell'ordine è già cambiato su un altro dispositivo." }
const MOTIVO = { t: 'Il cliente riceverà questo messaggio con la risposta.' }
const PAGATO = { t: 'Pagato con carta: @euro' }
const INCASSATO = { t: 'Incassato: @euro' }
const DA_INCASSARE = { t: 'Da incassare: @euro' }
/**
 * The answer of the refusal popup that counts as consent. It belongs to the second button there,
 * so the order of the buttons and this number must change together.
 */
const CONFIRM = 1

/** What the customer has written. */
export const note = () =>
  box({
    className: 'px-3 pt-3',
    visible: false,
    children: {
      caption: text({ type: 'p', className: 'font-13 quiet mb-1' }),
      written: text({ className: 'd-block', style: { whiteSpace: 'pre-line' } }),
    },
  })

/**
 * Hidden until Work.show has filled it. btnAvanti has no label here because its words depend on
 * the state of the order. Work doesn't touch the two notes: whoever owns the page fills them.
 */
export const work = () =>
  box({
    className: 'text-center px-3 pb-3',
    visible: false,
    children: {
      txtCliente: text({ type: 'h5', className: 'm-0' }),
      txtQuando: text({ className: 'd-block font-weight-semibold' }),
      Nota: note(),
      NotaAltriProdotti: note(),
      txtIncasso: text({ className: 'd-block py-2' }),
      contatti: box({
        className: 'd-flex flex-wrap justify-content-center',
        children: {
          btnChiama: button({ label: 'Chiama', icon: 'vyk-telefono', clear: true, size: 'small' }),
          btnStrada: button({ label: 'Indicazioni', icon: 'vyk-pin-mappa', clear: true, size: 'small' }),
        },
      }),
      btnAvanti: button({ className: 'button-highlight', block: true, round: true }),
      btnRifiuta: button({ label: 'Rifiuta', color: 'danger', block: true, round: true, className: 'mt-3' }),
      btnStato: button({ label: 'Cambia stato', clear: true, size: 'small' }),
    },
  })

/**
 * What btnAvanti does next: the state it sets and the words it carries.
 */
interface Step {
  readonly stato: string
  readonly label: TranslatableText
}

interface Screen {
  readonly session: Session
  readonly actions: Actions
  /** Loads the order again and shows it. */
  readonly reload: (ordine: string) => Promise<void>
}

/**
 * Binds the buttons once and fills the elements each time show is called. The order and its part
 * exist only from the first show on, and until then the box is hidden, so no button can be tapped
 * too early.
 */
export class Work {
  private ordine!: Ordine
  private parte!: OrdineNegozio
  /** What he has written for a refusal. When that fails, or he looks at the order again first, he needn't write it again. */
  private motivo = ''

  constructor(
    private readonly place: ElementOf<typeof work>,
    private readonly screen: Screen,
  ) {
    const { contatti, btnAvanti, btnRifiuta, btnStato } = place
    const { session, actions } = screen
    // The handlers read this.ordine and this.parte when tapped, not now, so they follow every
    // later show. The exclamation mark after Telefono relies on show hiding this button when there
    // is no number.
    contatti.btnChiama.onClick = () => callNumber(session, this.ordine.Telefono!)
    contatti.btnStrada.onClick = () => openDirections(session, this.ordine.IndirizzoGeo)
    // The next step is worked out again at the tap. It can't be undefined there, because show
    // hides the button when there is none.
    btnAvanti.onClick = () => actions.run(() => this.change(this.nextStep!.stato))
    btnRifiuta.onClick = () => actions.run(() => this.refuse())
    btnStato.onClick = () => actions.run(() => this.chooseState())
  }

  /**
   * Sets each element anew, also to empty or hidden, so nothing of the order shown before remains.
   */
  show(ordine: Ordine, parte: OrdineNegozio): void {
    this.ordine = ordine
    this.parte = parte
    const { place, nextStep } = this
    const { NomeDestinatario, CognomeDestinatario, Telefono, TipoConsegna } = ordine
    place.txtCliente.innerText = [NomeDestinatario, CognomeDestinatario].filter(Boolean).join(' ')
    // A reservation has its wanted time in the notes.
    const day = parte.Prenotazione ? null : ordine.DataConsegna
    // Empty pieces are dropped before joining, so the comma appears only when both the day and the
    // time slot are known. A reservation has no day here and shows at most its DescFasciaOraria.
    place.txtQuando.innerText = [day && dayName(this.screen.session, day), ordine.DescFasciaOraria]
      .filter(Boolean)
      .join(', ')
    place.contatti.btnChiama.visible = Boolean(Telefono)
    place.contatti.btnStrada.visible = TipoConsegna === vlTipoConsegna.Domicilio
    place.btnAvanti.visible = nextStep !== undefined
    place.btnAvanti.label = nextStep ? translatorOf(this.screen.session)(nextStep.label) : ''
    // Only a reservation that still waits for an answer gets this button. Other states are reached
    // through btnStato.
    place.btnRifiuta.visible = parte.Stato === PrenotazioneAperta
    place.txtIncasso.innerText = incasso(this.screen.session, ordine, parte)
    place.visible = true
  }

  private get nextStep(): Step | undefined {
    return stepAfter(this.parte.Stato, this.ordine.TipoConsegna)
  }

  /** `parte`: as the merchant has seen it when he began. Another phone may have changed it since. */
  private async change(stato: string, { Codice, Stato } = this.parte, messaggio = ''): Promise<void> {
    const { session, reload } = this.screen
    // One cover lies over both the change and the loading, so he can't act on the old state
    // between them.
    const isChanged = await whileSaving(session, ATTENDI, async () => {
      const answer = await untilDone(session, () =>
        OrdineNegozio.cambiaStato(session, Codice!, stato, messaggio, Stato ?? ''),
      )
      // Loads also when the change was turned down: he then sees the state set on the other device
      // before he reads the message about it.
      await untilDone(session, () => reload(this.ordine.Codice!))
      return answer
    })
    if (!isChanged) await showMessage(session, GIA_CAMBIATO)
  }

  private async chooseState(): Promise<void> {
    // Kept from before the list opens. If the page shows a newer part while he chooses, the change
    // is still compared with the state he chose from.
    const { parte } = this
    const { Stato, Prenotazione } = parte
    const chosen = await choose(this.screen.session, {
      title: STATO,
      rows: statesToChoose(Prenotazione === true),
      label: (stato) => vlStatoOrdine.getText(stato, this.screen.session),
      isChosen: (stato) => stato === Stato,
      empty: NESSUNO,
    })
    // A refusal needs a message for the customer, so it goes through the popup. Other states are
    // set at once, and choosing nothing or the present state changes nothing.
    if (chosen === PrenotazioneRifiutata) await this.refuse(parte)
    else if (chosen && chosen !== Stato) await this.change(chosen, parte)
  }

  private async refuse(parte = this.parte): Promise<void> {
    const { session } = this.screen
    const translate = translatorOf(session)
    const { button: answer, messaggio } = await session.popup({
      type: 'alert',
      title: translate(RIFIUTA),
      message: translate(MOTIVO),
      inputs: [{ id: 'messaggio', type: 'textarea', rows: 4, focus: true, value: this.motivo }],
      buttons: [translate(ANNULLA), translate(RIFIUTA)],
    })
    // Kept before the answer is looked at, so cancelling keeps the words too. " Siamo al completo
    // " is stored as "Siamo al completo" and stands in the field when the popup opens again.
    this.motivo = typeof messaggio === 'string' ? messaggio.trim() : ''
    if (answer !== CONFIRM) return
    await this.change(PrenotazioneRifiutata, parte, this.motivo)
  }
}

/** The next state of an order. None when it is finished. */
function stepAfter(stato: string | null, TipoConsegna: number | null): Step | undefined {
  // A home delivery goes Nuovo, InLavorazione, Spedito, Chiuso. An order to be collected skips
  // Spedito, and an open reservation has one step, to PrenotazioneAccettata.
  switch (stato) {
    case Nuovo:
      return { stato: InLavorazione, label: { t: 'Inizia la preparazione' } }
    case InLavorazione:
      // Any other kind of delivery, null included, is treated as collected by the customer.
      return TipoConsegna === vlTipoConsegna.Domicilio
        ? { stato: Spedito, label: { t: 'Segna in consegna' } }
        : { stato: Chiuso, label: { t: 'Segna come ritirato' } }
    case Spedito:
      return { stato: Chiuso, label: { t: 'Segna come consegnato' } }
    case PrenotazioneAperta:
      return { stato: PrenotazioneAccettata, label: { t: 'Accetta' } }
    // Closed orders, answered reservations and a null state end here, which hides btnAvanti.
    default:
      return undefined
  }
}

/** The money that the rider still has to collect, or has collected. */
export function incasso(session: Session, ordine: Ordine, { Stato }: OrdineNegozio): string {
  const { Totale } = ordine
  // A total of null or 0 gives no line, and neither does a refused reservation, however it was to
  // be paid.
  if (!Totale || Stato === PrenotazioneRifiutata) return ''
  // The card is asked first, so a closed order paid by card reads "Pagato con carta" and not
  // "Incassato". With a total of 17 and no card payment, Chiuso gives "Incassato: € 17,00" and
  // other states give "Da incassare: € 17,00".
  const text = isPaidByCard(ordine) ? PAGATO : Stato === Chiuso ? INCASSATO : DA_INCASSARE
  return translatorOf(session)(text, { euro: euro(Totale) })
}
