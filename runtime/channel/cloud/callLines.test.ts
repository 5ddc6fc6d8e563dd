/*
 * Plays several phones against the cloud's side of their calls, without a network. Each phone gets
 * its own side with a small stand for the sync connection, and whatever one side broadcasts is
 * offered to all others. What they would pass on, and what the cloud itself says, is written as
 * short sentences into one list. A test lets one phone speak, waits for the work this starts and
 * compares the list. So it sees who may ring whom, what a pass that ends still allows, and how
 * often one person may ring.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import type { CallSignal } from '../../../common/calls'
import { readServiceSettings } from '../../../common/serviceSettings'
import { stores } from '../../../test/support/databases'
import { openSession } from '../../../test/support/session'
import { townModel } from '../../../test/support/town'
import type { Database } from '../../database/database'
import type { Session } from '../../session/session'
import type { CallLines } from '../end'
import type { Sync } from '../sync'
import type { SyncMessage } from '../types'
import { callLines, callPass } from './callLines'
import type { CallRights } from './callLines'

const town = sessionWith('key')
// All connections count as one user here, so that new passes don't make a new caller.
town.application.userOf = () => 'the same person'

/**
 * Sessions differ by their key: a pass made with one key is refused by a side that has another.
 */
function sessionWith(cipherKey: string): Session {
  const { session } = openSession({ offline: false })
  session.application.services = readServiceSettings({ CIPHER_KEY: cipherKey })
  return session
}

/** The cloud's side of some phones. What one says, all others are asked about. */
function phones(passes: Readonly<Record<string, string | undefined>>, dataStore?: Database) {
  const heard: string[] = []
  const work: unknown[] = []
  const sides: CallLines[] = []
  for (const [peerId, pass] of Object.entries(passes)) {
    const side = callLines({
      app: town,
      calls: { id: 'calls' },
      dataStore,
      // The work is kept rather than awaited, so that `say` can wait for it before it looks at
      // what was heard.
      run: (routine: () => unknown) => work.push(routine()),
      warn: () => undefined,
      sendMessageToProxy: ({ signal }: SyncMessage) => heard.push(wordOf(signal as CallSignal)),
      broadcast(message: SyncMessage) {
        for (const other of sides.filter((one) => one !== side))
          for (const { from, to, as, isReply } of other.heardOf(message))
            heard.push(`${to} hears ${from}${as ? ` as ${as}` : ''}${isReply ? ' answer' : ''}`)
      },
    } as unknown as Sync)
    sides.push(side)
    side.take({ peerId, pass })
  }
  const say = async (from: string, to: string, more: Partial<CallSignal> = {}): Promise<string[]> => {
    // Emptied in place, because the sides and the caller hold this same array.
    heard.length = 0
    sides[Object.keys(passes).indexOf(from)]!.take({
      peerId: from,
      pass: passes[from],
      signal: { to, ...more },
    })
    // Taking the promises out leaves the list empty for the next call.
    await Promise.all(work.splice(0))
    // A copy, since the next call empties the list.
    return [...heard]
  }
  return { say, heard }
}

/** What the cloud itself says to a call. */
function wordOf({ to, hasPassEnded, hasRungTooOften }: CallSignal): string {
  // Whatever bears neither mark counts as a plain refusal.
  if (hasPassEnded) return `${to} needs another pass`
  return hasRungTooOften ? `${to} has rung too often` : `${to} is refused`
}

/**
 * With 0 minutes the pass has ended as soon as it is made.
 */
const pass = (rights: CallRights, minutes = 1): string => callPass(town, rights, minutes)

test('people hear only those who may call them, and who answers', async () => {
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
  // The cases share their phones and run in order: ada has rung Bakery before till speaks to her,
  // while nothing of hers has reached butcher. The names stand on both sides, so that a failure
  // shows its case.
  for (const [from, to, heard] of cases) expect([from, to, await say(from, to)]).toEqual([from, to, heard])
})

test('who talks when his pass ends goes on, and nobody else is called with it', async () => {
  // The clock is replaced before the passes are made, so that their minutes run on it.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { say, heard } = phones({ ada: pass({ calls: ['Bakery'] }), till: pass({ name: 'Bakery' }, 60) })
  const offer = { description: { type: 'offer' } } as const
  await say('ada', 'Bakery', offer)
  await say('till', 'ada', { description: { type: 'answer' } })
  vi.advanceTimersByTime(2 * 60_000)
  // Her pass lasted one minute and two have gone by. Ringing the name is a new call, but till is
  // the one she already talks to.
  expect(await say('ada', 'Bakery', offer)).toEqual(['ada is refused'])
  expect(await say('ada', 'till', offer)).toEqual(['till hears ada'])
  expect(await say('ada', 'till', { ends: true })).toEqual(['till hears ada'])
  // Her own end of the call, one line above, has also ended what the old pass still allowed.
  expect(await say('ada', 'till', offer)).toEqual(['ada is refused'])
  // Whoever waits for calls would notice nothing.
  vi.advanceTimersByTime(58 * 60_000)
  // 2 and 58 minutes make the 60 of till's pass. The first entry is still that of the last `say`,
  // as nothing has emptied the list since.
  expect(heard).toEqual(['ada is refused', 'till needs another pass'])
})

test('nobody rings the same people without end, whatever connections and passes he takes', async () => {
  const store = await stores.PostgreSQL()
  onTestFinished(() => store.close())
  const database = store.open(townModel)
  const answers = new Map<string, number>()
  for (let i = 0; i < 30; i++) {
    // New sides and passes in each round: the rounds have the user and the database in common, so
    // the count must outlast a connection.
    const { say } = phones({ ada: pass({ calls: ['Bakery'] }), till: pass({ name: 'Bakery' }) }, database)
    const [answer] = await say('ada', 'Bakery', { description: { type: 'offer' } })
    answers.set(answer!, (answers.get(answer!) ?? 0) + 1)
  }
  // 30 rounds: 20 calls get through, and the other 10 are stopped.
  expect(answers).toEqual(
    new Map([
      ['till hears ada', 20],
      ['ada has rung too often', 10],
    ]),
  )
})
