// Which calls of a phone may reach others, and be reached. The app says it in a pass, which the phone shows here. Whoever has
// none hears nothing and reaches nobody: what people say to find each other holds their network addresses.

import type { CallSignal, PeerId } from '../../../common/calls'
import type { Timer } from '../../../common/clock'
import { asRecord } from '../../../common/values'
import { sealed, unsealed } from '../../fs/node/sealed'
import type { Session } from '../../session/session'
import type { CallLines } from '../end'
import type { Sync } from '../sync'
import { isName, isTooLong } from './introduction'
import { mayUse } from './limits'

/** What an app lets somebody do who calls or is called. */
export interface CallRights {
  /**
   * Others can call him by this name, on every phone that has a pass for it. The name holds in all towns of the application,
   * so it must be one that no other town has, such as a key.
   */
  readonly name?: string
  /** The names that he may call. */
  readonly calls?: readonly string[]
}

interface Line extends CallRights {
  readonly pass: string
  readonly until: number
  /** Who has called or answered it, and hasn't hung up. They go on when the pass ends. */
  readonly others: Set<PeerId>
  /** Runs until the phone is told that nobody can call it any more. */
  readonly ending: Timer | undefined
}

const PURPOSE = 'call'
const MOST_LINES = 20
/** Of one phone. Two people who find each other say some fifty things, and each goes to all processes and hosts. */
const MOST_IN_A_MINUTE = 500
/** So often somebody may ring the same name or phone in an hour, whatever connections he opens. */
const MOST_RINGS = 20
/** Milliseconds. Timers can't wait any longer, so a phone with a longer pass is asked for another one by then. */
const LONGEST_WAIT = 2 ** 31 - 1

/**
 * A text for the property `pass` of a call, good for so many minutes. Whoever has it may do what it says, so it is only for
 * that person. A call that has begun by then goes on.
 */
export function callPass({ application }: Session, rights: CallRights, minutes: number): string {
  return sealed(PURPOSE, rights, application.cloudServices.cipherKey, minutes * 60_000)
}

export function callLines(sync: Sync): CallLines {
  const { application } = sync.app
  const lines = new Map<PeerId, Line>()
  let [minute, said] = [0, 0]
  /** What a phone says arrives in order, also while its ring is counted. */
  let lastSaid: Promise<void> | undefined

  function lineOf(peerId: PeerId, pass: string): Line | undefined {
    const known = lines.get(peerId)
    if (known?.pass === pass) return known
    forget(peerId)
    const rights = unsealed(PURPOSE, pass, application.cloudServices.cipherKey)
    if (!rights) return undefined
    const [oldest] = lines.keys()
    if (lines.size >= MOST_LINES) forget(oldest!)
    const ending = rights.name === undefined ? undefined : awaitEnd(peerId, rights.until)
    const line = { ...rights, pass, others: new Set<PeerId>(), ending }
    lines.set(peerId, line)
    return line
  }

  function forget(peerId: PeerId): void {
    clearTimeout(lines.get(peerId)?.ending)
    lines.delete(peerId)
  }

  function awaitEnd(peerId: PeerId, until: number): Timer {
    const wait = Math.min(until - Date.now(), LONGEST_WAIT)
    return setTimeout(() => sync.run(() => tell({ to: peerId, hasPassEnded: true })), wait)
  }

  function saysTooMuch(): boolean {
    const now = Math.floor(Date.now() / 60_000)
    if (now !== minute) [minute, said] = [now, 0]
    said += 1
    return said > MOST_IN_A_MINUTE
  }

  async function mayRing({ pass }: Line, to: string): Promise<boolean> {
    const { app, dataStore } = sync
    const caller = application.userOf?.(app.visitor) ?? pass
    return !dataStore || mayUse(app, dataStore, [{ id: `rings of ${caller} for ${to}`, most: MOST_RINGS }])
  }

  async function passOn(peerId: PeerId, line: Line, signal: CallSignal): Promise<void> {
    const { to, ends, isGone, answeredBy, description, candidate } = signal
    if (description?.type === 'offer' && !line.others.has(to) && !(await mayRing(line, to))) {
      sync.warn('A call was refused: it rings too often')
      tell({ to: peerId, hasRungTooOften: true })
      return
    }
    if (ends) line.others.delete(to)
    sync.broadcast({
      class: sync.calls.id,
      topics: '*',
      signal: { from: peerId, to, ends, isGone, answeredBy, description, candidate },
      by: { name: line.name, calls: line.calls },
      // The phone needn't hear what it says.
      fromProxy: true,
    })
  }

  /** What the cloud itself says to a call of the phone. */
  function tell(signal: Partial<CallSignal>): void {
    sync.sendMessageToProxy({ class: sync.calls.id, signal })
  }

  return {
    take({ peerId, pass, signal }) {
      if (!isName(peerId) || isTooLong([pass, signal]) || saysTooMuch()) return
      if (typeof pass !== 'string') {
        forget(peerId)
        return
      }
      const line = lineOf(peerId, pass)
      const said = asRecord(signal) as unknown as CallSignal
      if (!line || !(isValid(line) || said.ends || line.others.has(said.to))) {
        sync.warn('A call was refused: its pass is not valid, or not any more')
        tell({ to: peerId, isRefused: true })
      } else if (signal) {
        const before = lastSaid
        lastSaid = (async () => {
          await before?.catch(() => undefined)
          await passOn(peerId, line, said)
        })()
        sync.run(() => lastSaid)
      }
    },

    heardOf({ signal, by }) {
      const said = signal as CallSignal
      const { name, calls = [] } = by as CallRights
      return [...lines].flatMap(([peerId, line]) => {
        const mayCall = line.name !== undefined && calls.includes(line.name)
        const mayAnswer = name !== undefined && line.calls?.includes(name) === true
        const isHeard =
          said.to === peerId ? mayCall || mayAnswer : said.to === line.name && mayCall && isValid(line)
        if (isHeard) followTalk(line, said)
        return isHeard ? [{ ...said, to: peerId, as: name, isReply: !mayCall }] : []
      })
    },

    release() {
      for (const peerId of lines.keys()) forget(peerId)
    },
  }
}

function followTalk(line: Line, { from, description, ends }: CallSignal): void {
  const { others } = line
  if (ends) others.delete(from)
  if (!description || !isValid(line)) return
  const [oldest] = others.keys()
  if (others.size >= MOST_LINES && !others.has(from)) others.delete(oldest!)
  others.add(from)
}

function isValid({ until }: Line): boolean {
  return until > Date.now()
}
