// Limits what strangers may try and write. They can open any number of connections, so their network is counted.

import { blockOf } from '../../common/networks'
import { inBackground } from '../../runtime'
import type { Session } from '../../runtime'
import { FairPlaces, forNetwork, giveBack, mayUse } from '../../runtime/cloud'
import { dbVyk } from '../tables/dbVyk'
import { refusal, TROPPI_TENTATIVI } from './esitoFx'
import type { Esito } from './esitoFx'

const WINDOW = { minutes: 15 }
const TRIES_FOR_NAME = 10
/** A whole office may share the network. */
const TRIES_FROM_NETWORK = 200
/** Milliseconds after which others no longer wait for a work: its connection to the database may be dead. */
const LONGEST_TURN = 10_000

/**
 * Makes a function that answers whether the visitor may do it once more, or `amount` times. `most`: in an hour, from one
 * network.
 */
export function perNetwork(
  what: string,
  most: number,
): (session: Session, amount?: number) => Promise<boolean> {
  return (session, amount) => mayUse(session, dbVyk(session), forNetwork(session, what, most), { amount })
}

/**
 * Runs the try unless there were too many failures for that name from this network, or for all names. A stranger can't lock
 * out the person whose name he uses.
 */
export async function limited<A extends Esito>(
  session: Session,
  name: string,
  attempt: () => Promise<A>,
  {
    /** Successes count, too, because each costs somebody else something. */
    countAll = false,
    /** The account has signed in on this phone before. So it is counted by itself, whatever others of the network try. */
    isKnown = false,
    /** Answers when there were too many failures. */
    instead = (): Esito | Promise<Esito> => refusal(TROPPI_TENTATIVI),
  } = {},
): Promise<A | Esito> {
  const account = `tries ${session.appAttiva?.Codice} ${name.slice(0, 200)}`
  const limits = isKnown
    ? forNetwork(session, `known phone, ${account}`, TRIES_FOR_NAME)
    : [...forNetwork(session, account, TRIES_FOR_NAME), ...forNetwork(session, 'tries', TRIES_FROM_NETWORK)]
  const database = dbVyk(session)
  // The failure is noted before the outcome is known. Otherwise any number of tries could run at once.
  if (!(await mayUse(session, database, limits, WINDOW))) return instead()
  let isFailure = countAll
  try {
    const answer = await attempt()
    isFailure ||= !answer.EsitoBool
    return answer
  } catch (error) {
    isFailure = false
    throw error
  } finally {
    if (!isFailure) inBackground(session, () => giveBack(session, database, limits, WINDOW))
  }
}

/**
 * Makes a function that does one such work at a time. For transactions that strangers can let wait for one lock: here they wait
 * without one of the database's connections, of which a process has few. Whoever asks for masses lets the others pass, and is
 * known by his network, because he can open any number of connections.
 */
export function oneByOne(): <T>(session: Session, work: () => Promise<T>) => Promise<T> {
  const place = new FairPlaces(1, LONGEST_TURN)
  const owners = new Map<string, { waiting: number }>()
  return async (session, work) => {
    const block = blockOf(session.device.ipAddress ?? '')
    const owner = owners.get(block) ?? { waiting: 0 }
    owners.set(block, owner)
    owner.waiting++
    try {
      return await place.run(owner, work)
    } finally {
      if (--owner.waiting === 0) owners.delete(block)
    }
  }
}
