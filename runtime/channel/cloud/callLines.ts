// Which calls of a phone may reach others, and be reached. The app says it in a pass, which the phone shows here. Whoever has
// none hears nothing and reaches nobody: what people say to find each other holds their network addresses.

import type { CallSignal, PeerId } from '../../../common/calls'
import { asRecord } from '../../../common/values'
import { sealed, unsealed } from '../../fs/node/sealed'
import type { Session } from '../../session/session'
import type { CallLines } from '../end'
import type { Sync } from '../sync'
import { isName, isTooLong } from './introduction'

/** What an app lets somebody do who calls or is called. */
export interface CallRights {
  /** Others can call him by this name, on every phone that has a pass for it. */
  readonly name?: string
  /** The names that he may call. */
  readonly calls?: readonly string[]
}

interface Line extends CallRights {
  readonly pass: string
  readonly until: number
}

const PURPOSE = 'call'
const MOST_LINES = 20
/** Of one phone. Two people who find each other say some fifty things, and each goes to all processes and hosts. */
const MOST_IN_A_MINUTE = 500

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

  function lineOf(peerId: PeerId, pass: string): Line | undefined {
    const known = lines.get(peerId)
    if (known?.pass === pass) return known
    lines.delete(peerId)
    const rights = unsealed(PURPOSE, pass, application.cloudServices.cipherKey)
    if (!rights) return undefined
    const [oldest] = lines.keys()
    if (lines.size >= MOST_LINES) lines.delete(oldest!)
    const line = { ...rights, pass }
    lines.set(peerId, line)
    return line
  }

  function saysTooMuch(): boolean {
    const now = Math.floor(Date.now() / 60_000)
    if (now !== minute) [minute, said] = [now, 0]
    said += 1
    return said > MOST_IN_A_MINUTE
  }

  return {
    take({ peerId, pass, signal }) {
      if (!isName(peerId) || isTooLong([pass, signal]) || saysTooMuch()) return
      if (typeof pass !== 'string') {
        lines.delete(peerId)
        return
      }
      const line = lineOf(peerId, pass)
      const { to, ends, answeredBy, description, candidate } = asRecord(signal) as unknown as CallSignal
      if (!line || (!isValid(line) && !ends)) {
        sync.warn('A call was refused: its pass is not valid, or not any more')
        sync.sendMessageToProxy({ class: sync.calls.id, signal: { to: peerId, isRefused: true } })
      } else if (signal) {
        sync.broadcast({
          class: sync.calls.id,
          topics: '*',
          signal: { from: peerId, to, ends, answeredBy, description, candidate },
          by: { name: line.name, calls: line.calls },
          // The phone needn't hear what it says.
          fromProxy: true,
        })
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
        return isHeard ? [{ ...said, to: peerId, as: name, isReply: !mayCall }] : []
      })
    },
  }
}

function isValid({ until }: Line): boolean {
  return until > Date.now()
}
