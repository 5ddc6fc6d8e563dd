import { expect, test, vi } from 'vitest'
import type { CallSignal } from '../../../common/calls'
import type { Session } from '../../session/session'
import type { CallLines } from '../end'
import type { Sync } from '../sync'
import type { SyncMessage } from '../types'
import { callLines, callPass } from './callLines'
import type { CallRights } from './callLines'

const town = sessionWith('key')

function sessionWith(cipherKey: string): Session {
  return { application: { cloudServices: { cipherKey } } } as Session
}

/** The cloud's side of some phones. What one says, all others are asked about. */
function phones(passes: Readonly<Record<string, string | undefined>>) {
  const heard: string[] = []
  const sides: CallLines[] = []
  for (const [peerId, pass] of Object.entries(passes)) {
    const side = callLines({
      app: town,
      calls: { id: 'calls' },
      warn: () => undefined,
      sendMessageToProxy: ({ signal }: SyncMessage) => heard.push(`${(signal as CallSignal).to} is refused`),
      broadcast(message: SyncMessage) {
        for (const other of sides.filter((one) => one !== side))
          for (const { from, to, as, isReply } of other.heardOf(message))
            heard.push(`${to} hears ${from}${as ? ` as ${as}` : ''}${isReply ? ' answer' : ''}`)
      },
    } as unknown as Sync)
    sides.push(side)
    side.take({ peerId, pass })
  }
  const say = (from: string, to: string, more: Partial<CallSignal> = {}): string[] => {
    heard.length = 0
    sides[Object.keys(passes).indexOf(from)]!.take({
      peerId: from,
      pass: passes[from],
      signal: { to, ...more },
    })
    return [...heard]
  }
  return { say }
}

const pass = (rights: CallRights, minutes = 1): string => callPass(town, rights, minutes)

test('people hear only those who may call them, and who answers', () => {
  const { say } = phones({
    ada: pass({ calls: ['Bakery'] }),
    eva: pass({ name: 'Eva', calls: ['Butcher'] }),
    till: pass({ name: 'Bakery' }),
    oven: pass({ name: 'Bakery' }),
    butcher: pass({ name: 'Butcher' }),
    stranger: undefined,
    forger: callPass(sessionWith('another key'), { name: 'Bakery', calls: ['Bakery', 'Butcher'] }, 1),
    late: pass({ name: 'Bakery', calls: ['Bakery'] }, 0),
  })
  const cases: [from: string, to: string, heard: string[]][] = [
    ['ada', 'Bakery', ['till hears ada', 'oven hears ada']],
    ['ada', 'till', ['till hears ada']],
    ['till', 'ada', ['ada hears till as Bakery answer']],
    ['ada', 'Butcher', []],
    ['ada', 'butcher', []],
    ['ada', 'eva', []],
    ['butcher', 'ada', []],
    // It may answer her, but not call her.
    ['butcher', 'Eva', []],
    ['stranger', 'Bakery', []],
    ['forger', 'Bakery', ['forger is refused']],
    ['late', 'Bakery', ['late is refused']],
  ]
  expect(cases.map(([from, to]) => [from, to, say(from, to)])).toEqual(cases)
})

test('who talks when his pass ends can still hang up', () => {
  vi.useFakeTimers()
  const { say } = phones({ ada: pass({ calls: ['Bakery'] }), till: pass({ name: 'Bakery' }, 60) })
  vi.advanceTimersByTime(2 * 60_000)
  expect(say('ada', 'till')).toEqual(['ada is refused'])
  expect(say('ada', 'till', { ends: true })).toEqual(['till hears ada'])
  vi.useRealTimers()
})
