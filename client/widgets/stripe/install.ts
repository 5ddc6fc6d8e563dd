// Where cards are typed.

import '../kit/shared'
import type { Client } from '../../widget'
import { CardInput } from './cardInput'
import { CheckoutButton } from './checkoutButton'

/**
 * Registers both card widgets under the class names by which descriptions ask for them.
 */
export function installCards({ widgets }: Client): void {
  widgets.register('StripeButton', CheckoutButton)
  widgets.register('StripeInput', CardInput)
}
