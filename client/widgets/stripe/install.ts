// Cards: where they are typed, and where their owners confirm payments.

import '../kit/shared'
import type { Client } from '../../widget'
import { CardInput } from './cardInput'
import { CardHandler } from './handler'
import { CheckoutButton } from './checkoutButton'

export function installCards({ widgets }: Client): void {
  widgets.register('StripeButton', CheckoutButton)
  widgets.register('StripeHandler', CardHandler)
  widgets.register('StripeInput', CardInput)
}
