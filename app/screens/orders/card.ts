// The screen for a new card. The card service shows the fields, so the app never sees the card's number.

import {
  box,
  button,
  cardInput,
  content,
  footer,
  image,
  item,
  label,
  page,
  screenOf,
  text,
} from '../../../runtime'
import type { Session } from '../../../runtime'
import { resMap } from '../../resMap'
import { Utente } from '../../data/accounts/utente'
import { Main } from '../navigation/main'
import { Actions } from '../shared/actions'
import { untilDone } from '../../session/untilDone'
import { showMessage, showToast } from '../shared/messages'
import { whileSaving } from '../shared/waits'
import { topBar } from '../shared/topBar'

/** What the checkout gets from this screen. */
export interface NewCard {
  /**
   * There is no false case: somebody who goes back without saving a card passes no NewCard at all.
   */
  readonly confermata: true
  readonly paymentMethodId: string
}

const IN_CORSO = { t: 'Salvataggio in corso...' }
const RIFIUTATA = { t: "Errore nell'inserimento della carta:" }
const DATI_ERRATI = { t: 'Inserimento fallito, ricontrolla i dati della carta.' }
const SALVATA = { t: "Carta di credito salvata correttamente. L'ordine verrà ora processato." }

/**
 * The name must be a key of resMap, because the exclamation mark hides a missing one from the
 * compiler.
 */
const brand = (name: string, alt: string) => image({ src: resMap.get(name)!, alt, className: 'card-brand' })

export class CartaDiCredito extends screenOf('CartaDiCredito', {
  page: page({
    children: {
      header: topBar('Carta di credito'),
      footer: footer({
        children: {
          container: box({
            className: 'p-3',
            children: {
              registraCartaCredito: button({
                label: 'Conferma',
                className: 'button-highlight',
                block: true,
                round: true,
                disabled: true,
              }),
            },
          }),
        },
      }),
      content: content({
        padding: 'padding',
        children: {
          lblCartaDiCredito: text({ type: 'h6', text: 'Inserisci i dati della carta di credito' }),
          itmStripe: item({
            className: 'card-fields',
            children: { label: label({ children: { stripeInput: cardInput({ rows: 2 }) } }) },
          }),
          lblCarte: text({ type: 'p', text: 'Carte accettate:' }),
          cntImgCarte: box({
            className: 'd-flex justify-content-between',
            children: {
              card1: brand('visa', 'Visa'),
              card2: brand('master-card', 'Mastercard'),
              card3: brand('american-express', 'American Express'),
            },
          }),
        },
      }),
    },
  }),
}) {
  override onBuild(): void {
    const { stripeInput } = this.page.content.itmStripe.label
    const { registraCartaCredito } = this.page.footer.container
    const actions = new Actions(this.app)
    stripeInput.apiKey = publishableKey(this.app)
    // Runs at each change of the fields. The button starts disabled, opens once there is a token,
    // and closes again if the token goes away.
    stripeInput.onChange = () => (registraCartaCredito.disabled = !stripeInput.token)
    // The token is read at the tap, since there is none yet when the screen is built.
    registraCartaCredito.onClick = () => actions.run(() => this.register(stripeInput.token?.paymentMethod.id))
  }

  private async register(paymentMethodId: string | undefined): Promise<void> {
    if (!paymentMethodId) return
    const { app } = this
    // The request is passed as a function, so untilDone starts it itself. Nothing below runs
    // before its result is there.
    const { EsitoBool, Testo } = await whileSaving(app, IN_CORSO, () =>
      untilDone(app, () => Utente.setCartaCredito(app, paymentMethodId)),
    )
    // An empty Testo also falls back to DATI_ERRATI, which the operator ?? wouldn't do. The screen
    // stays open, so the customer can correct his data.
    if (!EsitoBool) return showMessage(app, Testo || DATI_ERRATI, RIFIUTATA)
    // The user has left the screen, so he doesn't want to pay now.
    if (!this.isOpen) return
    // Whoever reads that may put his phone away, so the order doesn't wait for an answer.
    showToast(app, SALVATA)
    // Goes back to the cart only if this screen is still on top. The parameter info of Main.leave
    // is of type unknown, so satisfies is what makes the compiler compare the object with NewCard.
    Main.leave(app, 'CartaDiCredito', 'Carrello', { confermata: true, paymentMethodId } satisfies NewCard)
  }
}

/** The public key of the town's present account. */
export function publishableKey(session: Session): string {
  // Without an active tenant both keys are undefined, and the result is an empty string.
  const { PublishableKey, PublishableKeyTest } = session.appAttiva ?? {}
  // Only the exact text 'true' chooses the test account. A missing parameter or 'TRUE' means the
  // real one.
  const isTest = session.getParameter('testAccounts') === 'true'
  // The choice comes first and the fallback second, so a missing test key is never replaced by the
  // real key.
  return (isTest ? PublishableKeyTest : PublishableKey) ?? ''
}
