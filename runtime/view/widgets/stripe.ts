// Widgets for payments by card. They don't decide whether something is paid: the cloud asks the card service itself.

import type { Reports } from '../../../common/widgetTable'
import { askUser, callClient } from '../clientMethods'
import type { PageEvent } from '../../../common/events'
import { RemElem } from '../remElem'
import { Button } from './button'

/** What the card service has answered. A refusal has a text for the user. */
export interface CardAnswer {
  error?: { message: string; type?: string; code?: string }
  paymentIntent?: { id: string; status: string }
  setupIntent?: { id: string; status: string }
}

/** Lets the owner of a card confirm a payment or a new card. It shows nothing itself. */
export class StripeHandler extends RemElem {
  /** The public key of the account that is paid. Without it that of the setting STRIPE_PUBLIC_KEY. */
  apiKey?: string

  /** Confirms a payment. Without `data` it only waits for the card's owner. */
  handleCardPayment(clientSecret: string, data?: object): Promise<CardAnswer> {
    return askUser(this, 'handleCardPayment', [clientSecret, data])
  }

  handleCardAction(clientSecret: string): Promise<CardAnswer> {
    return askUser(this, 'handleCardAction', [clientSecret])
  }

  handleCardSetup(clientSecret: string, data?: object): Promise<CardAnswer> {
    return askUser(this, 'handleCardSetup', [clientSecret, data])
  }
}

export class StripeInput extends RemElem {
  static override readonly reports: Reports<keyof StripeInput> = {
    ...RemElem.reports,
    token: 'input',
    errorText: 'input',
  }

  /** The public key of the account that is paid. Without it that of the setting STRIPE_PUBLIC_KEY. */
  apiKey?: string
  /** One field for everything, or two or three rows. */
  rows?: 1 | 2 | 3
  /** Present once the card is complete and the service accepts it. */
  token?: { paymentMethod: { id: string } } | null
  options?: {
    cardNumberPlaceholder?: string
    cardExpiryPlaceholder?: string
    cardCvcPlaceholder?: string
    style?: object
    classes?: object
  }

  onChange?(event: PageEvent, element: this): unknown

  clear(): void {
    callClient(this, 'clear')
  }

  pay(clientSecret: string, data?: object): Promise<CardAnswer> {
    return askUser(this, 'pay', [clientSecret, data])
  }

  handleCardSetup(clientSecret: string, data?: object): Promise<CardAnswer> {
    return askUser(this, 'handleCardSetup', [clientSecret, data])
  }
}

/** Opens a panel in which the user gives the card for an amount. The app charges it on the cloud. */
export class StripeButton extends Button {
  /** The public key of the account that is paid. Without it that of the setting STRIPE_PUBLIC_KEY. */
  key?: string
  logo?: string
  text?: string
  /** In cents. */
  amount?: number
  currency?: string
  email?: string
  /** The text of the panel's button. "{{amount}}" in it stands for the amount. */
  panelLabel?: string
  allowRememberMe?: boolean

  onPay?(card: { paymentMethod: { id: string }; email?: string }, element: this): unknown
}
