// Lets the owner of a card confirm a payment. It shows nothing itself.

import type { ConfirmCardPaymentData, ConfirmCardSetupData, Stripe } from '@stripe/stripe-js'
import { plainText } from '../../../common/texts'
import { Element, declareCommands, declareProperties, elementCommands } from '../../widget'
import type { PropertyTable } from '../../widget'
import { create } from '../kit/create'
import { accountKey, act, answerWith, completePayment, completeSetup, openCards } from './cards'

/**
 * Turns three commands of the application side into calls of the card service's script. Each
 * command opens the script with the account's key, runs the matching step from `cards`, and sends
 * the outcome back under the caller's `cbId`.
 */
const commands = declareCommands<CardHandler>(
  ['handleCardPayment', 'handleCardAction', 'handleCardSetup'],
  elementCommands,
)

const properties = declareProperties<CardHandler>({
  apiKey: (handler, key: unknown) => (handler.apiKey = plainText(key ?? '')),
})

export class CardHandler extends Element {
  /**
   * While this is empty, the key from the theme counts.
   */
  apiKey = ''

  override get commands(): ReadonlySet<string> {
    return commands
  }

  override get properties(): PropertyTable {
    return properties
  }

  override get isSecret(): boolean {
    return true
  }

  protected override createNode(): HTMLElement {
    const node = create('div')
    node.hidden = true
    return node
  }

  handleCardPayment(
    clientSecret: string,
    data: ConfirmCardPaymentData | null | undefined,
    cbId: unknown,
  ): void {
    // The script is opened inside the callback, so a failed load also reaches `answerWith` and is
    // sent as an error. Null becomes an empty record, which `completePayment` takes as "no card
    // data given".
    answerWith(this, cbId, async () => completePayment(await this.open(), clientSecret, data ?? {}))
  }

  handleCardAction(clientSecret: string, cbId: unknown): void {
    answerWith(this, cbId, async () => act(await this.open(), clientSecret))
  }

  handleCardSetup(clientSecret: string, data: ConfirmCardSetupData | null | undefined, cbId: unknown): void {
    answerWith(this, cbId, async () => completeSetup(await this.open(), clientSecret, data ?? {}))
  }

  private open(): Promise<Stripe> {
    return openCards(this.client, accountKey(this.client, this.apiKey))
  }
}
