// Limits how many cards banks may refuse. Thieves try out stolen cards wherever nobody stops them, and the card service closes
// the accounts of towns where they do.

import { inBackground } from '../../../../runtime'
import type { Session } from '../../../../runtime'
import { forNetwork, giveBack, mayUse, StripeFailure } from '../../../../runtime/cloud'
import { TROPPI_TENTATIVI } from '../../../library/esitoFx'
import { dbVyk } from '../../../tables/dbVyk'
import { Refusal } from '../checkout/refusal'

/** In an hour. A whole town may share a network. */
const MOST_REFUSED = { ofCustomer: 10, ofNetwork: 200 }

/** `ask`: lets the bank look at a card. `refusalIn`: finds the refusal in its answer, if it doesn't fail with it. */
export async function tryCard<T>(
  session: Session,
  ask: () => Promise<T>,
  refusalIn: (answer: T) => unknown = () => undefined,
): Promise<T> {
  const limits = [
    { id: `refused cards of ${session.visitor.customer}`, most: MOST_REFUSED.ofCustomer },
    ...forNetwork(session, 'refused cards', MOST_REFUSED.ofNetwork),
  ]
  // It is counted before the outcome is known. Otherwise any number of tries could run at once.
  if (!(await mayUse(session, dbVyk(session), limits))) throw new Refusal(TROPPI_TENTATIVI)
  let refusal: unknown
  try {
    const answer = await ask()
    refusal = refusalIn(answer)
    return answer
  } catch (error) {
    refusal = error
    throw error
  } finally {
    const isRefused = refusal instanceof StripeFailure && refusal.type === 'card_error'
    if (!isRefused) inBackground(session, () => giveBack(session, dbVyk(session), limits))
  }
}
