// Sends several messages about an order at the same time.

import type { Session } from '../../../../runtime'
import type { Ordine } from '../ordine'

/** When one fails, the others are still sent. */
export async function sendAll(
  session: Session,
  { Codice }: Ordine,
  notices: readonly (() => Promise<void>)[],
): Promise<void> {
  await Promise.all(
    notices.map(async (notice) => {
      try {
        await notice()
      } catch (error) {
        const failure = new Error(`Somebody was not told of the order ${Codice}: ${String(error)}`)
        session.dttobj.addException('', failure)
      }
    }),
  )
}
