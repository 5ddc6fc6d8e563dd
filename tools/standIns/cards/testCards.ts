// The test cards of the service, and what happens when somebody uses them.

export interface TestCard {
  number: string
  /** The id of the card, for callers without a page. */
  token: string
  brand: 'visa' | 'mastercard'
  /** The reason with which the bank refuses each payment. */
  declined?: string
  /** The bank already refuses when the card is to be stored for a customer. */
  declinedAtOnce?: true
  /** The bank asks the card's owner to confirm. */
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

/** Every card number has a check digit, by which typing errors are found. */
export function hasRightChecksum(number: string): boolean {
  const digits = Array.from(number).reverse().map(Number)
  const sum = digits.reduce((total, digit, i) => total + (i % 2 === 0 ? digit : ((digit * 2 - 1) % 9) + 1), 0)
  return /^\d{13,19}$/.test(number) && sum % 10 === 0
}
