// Hides what a user who has signed out hadn't sent yet, under a key that only comes back with him.

import { generateUID24 } from '../../../../common/ids'
import { isRecord, parseJson } from '../../../../common/values'
import { decrypt, encrypt } from '../../../fs/crypt'
import type { Standing } from '../copyKeeper'
import type { EntryBody, Outbox } from './outbox'

type Owner = Pick<Standing, 'user' | 'key'>

/** Hides what the user has changed, and what he still has to hear. Without a key it waits as it is. */
export async function seal(outbox: Outbox, { user, key }: Owner): Promise<void> {
  if (!key) return
  const entries = (await outbox.entries()).filter((entry) => entry.user === user)
  for (const { id, body } of entries) {
    // Texts that begin alike would look alike.
    const text = JSON.stringify({ start: generateUID24(), body })
    await outbox.replace(id, { sealed: await encrypt(text, key) })
  }
}

/** The user is back. Gives the ids of the changes that his key doesn't open. */
export async function unseal(outbox: Outbox, { user, key }: Owner): Promise<number[]> {
  const closed: number[] = []
  for (const { id, sealed } of await outbox.sealed(user)) {
    const text = key && (await decrypt(sealed, key).catch(() => undefined))
    const read = parseJson(text ?? '')
    if (isRecord(read)) await outbox.replace(id, read.body as EntryBody)
    else closed.push(id)
  }
  return closed
}
