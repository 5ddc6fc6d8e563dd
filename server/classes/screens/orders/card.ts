// Takes a new card. The card service draws the fields, so that no number ever passes through the app.

import { button, cardInput, content, item, label, page, screenOf, text } from '../../../runtime'
import type { Session } from '../../../runtime'
import { Utente } from '../../ZOVIR/accounts/utente'
import { Main } from '../navigation/main'
import { Actions } from '../shared/actions'
import { showMessage, whileWaiting } from '../shared/messages'
import { topBar } from '../shared/topBar'

/**
 * `object` has no keys of its own, so OptionsOf takes its first branch: the screen can be pushed
 * with nothing but PushOptions.
 */
declare module '../navigation/screens' {
  interface Screens {
    CartaDiCredito: object
  }
}

/** What the checkout gets back. */
export interface NewCard {
  readonly confermata: true
  readonly paymentMethodId: string
}

const IN_CORSO = { t: 'Registrazione carta in corso...' }
const RIFIUTATA = { t: 'Non è stato possibile registrare la carta' }

export class CartaDiCredito extends screenOf('CartaDiCredito', {
  page: page({
    children: {
      header: topBar('Carta di credito'),
      content: content({
        padding: 'padding',
        children: {
          caption: text({ type: 'p', text: 'Inserisci i dati della tua carta' }),
          item: item({ children: { label: label({ children: { card: cardInput({ rows: 2 }) } }) } }),
          btnConferma: button({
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
}) {
  /**
   * The button starts out disabled and follows `card.token` with each change of the field, so it
   * goes back to disabled when the token disappears.
   */
  override onBuild(): void {
    const { item: field, btnConferma } = this.page.content
    const { card } = field.label
    const actions = new Actions(this.app)
    card.apiKey = publishableKey(this.app)
    card.onChange = () => (btnConferma.disabled = !card.token)
    // The token is read at the click, not when the screen is built, so the id belongs to what the
    // field holds at that moment.
    btnConferma.onClick = () => actions.run(() => this.register(card.token?.paymentMethod.id))
  }

  /**
   * Without an id nothing is sent. After a refusal the screen stays open for another try, with
   * RIFIUTATA as the message when the answer brings no text.
   */
  private async register(paymentMethodId: string | undefined): Promise<void> {
    if (!paymentMethodId) return
    const { EsitoBool, Testo } = await whileWaiting(this.app, IN_CORSO, () =>
      Utente.setCartaCredito(this.app, paymentMethodId),
    )
    if (!EsitoBool) return showMessage(this.app, Testo || RIFIUTATA)
    // `satisfies` checks the shape here, because the navigation stack hands `info` on as
    // `unknown`.
    Main.pop(this.app, 'Carrello', { confermata: true, paymentMethodId } satisfies NewCard)
  }
}

/** Of the town's account that is in use. */
export function publishableKey(session: Session): string {
  const { PublishableKey, PublishableKeyTest } = session.appAttiva ?? {}
  // Only the exact text 'true' selects the test key. When that one is missing, the live key is not
  // used in its place.
  const isTest = session.getParameter('testAccounts') === 'true'
  return (isTest ? PublishableKeyTest : PublishableKey) ?? ''
}
