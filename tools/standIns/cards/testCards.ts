// The cards that the service knows in test mode, and what happens to them.

export interface TestCard {
  number: string
  /** Names the card where no page has made one of it. */
  token: string
  brand: 'visa' | 'mastercard'
  /** Why the bank refuses each payment. */
  declined?: string
  /** The bank refuses it as soon as a customer shall keep it. */
  declinedAtOnce?: true
  /** The bank asks its owner. */
  authentication?: true
}

export const TEST_CARDS: readonly TestCard[] = [
  { number: '4242424242424242', token: 'pm_card_visa', brand: 'visa' },
  { number: '5555555555554444', token: 'pm_card_mastercard', brand: 'mastercard' },
  {
    number: '4000000000000002',
    token: 'pm_card_visa_chargeDeclined',
    brand: 'visa',
    declined: 'generic_decline',
    declinedAtOnce: true,
  },
  {
    number: '4000000000000341',
    token: 'pm_card_chargeCustomerFail',
    brand: 'visa',
    declined: 'generic_decline',
  },
  {
    number: '4000000000009995',
    token: 'pm_card_visa_chargeDeclinedInsufficientFunds',
    brand: 'visa',
    declined: 'insufficient_funds',
  },
  {
    number: '4000002760003184',
    token: 'pm_card_authenticationRequired',
    brand: 'visa',
    authentication: true,
  },
]

/** Every card number has one, so that a wrong digit is found at once. */
export function hasRightChecksum(number: string): boolean {
  const digits = Array.from(number).reverse().map(Number)
  const sum = digits.reduce((total, digit, i) => total + (i % 2 === 0 ? digit : ((digit * 2 - 1) % 9) + 1), 0)
  return /^\d{13,19}$/.test(number) && sum % 10 === 0
}
