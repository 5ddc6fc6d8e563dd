/*
 * Checks how Actions keeps to one action at a time and what it does with taps, page fills and
 * failures that come meanwhile. Loads fail on purpose, by counters or thrown errors, and arrays
 * record what really ran and in which order. Taps are imitated by calling run from inside a
 * running action, which returns at once instead of waiting for its turn. The last test plays the
 * phone's side by hand, answering the messages that the session has sent.
 */
import { expect, test, vi } from 'vitest'
import { openSession } from '../../../test/support/session'
import { content, page, screenOf } from '../../../runtime'
import { Actions, fillPagesAgain } from './actions'
import { SHORT } from './waits'

class Info extends screenOf('Info', { page: page({ children: { content: content() } }) }) {}

test('a page that could not be filled offers to try again, and the offer goes with the tap', async () => {
  const { session, application } = openSession()
  application.classes.register('Info', Info)
  const { content: shown } = (session.createView('Info') as Info).page
  const found: string[] = []
  // The first fill and the first retry fail, and the second retry succeeds.
  let failures = 2
  const load = async (): Promise<void> => {
    if (failures-- > 0) throw new Error('The cloud is away')
    found.push('text')
  }
  const retry = (): unknown => {
    const [offer] = shown.elements as unknown as [{ btnRiprova: { onClick(): unknown } }]
    // Exactly one element: a retry removes the old offer before a new failure adds another.
    expect(shown.elements).toHaveLength(1)
    return offer.btnRiprova.onClick()
  }
  await new Actions(session).fill(shown, load)
  await retry()
  expect(found).toEqual([])
  await retry()
  expect(found).toEqual(['text'])
  expect(shown.elements).toEqual([])
})

test('an open page fills itself when the connection is back', async () => {
  const { session, application } = openSession()
  application.classes.register('Info', Info)
  const screens = [1, 2].map(() => session.createView('Info') as Info)
  // Only the first screen is opened. The second stays unfilled, and fillPagesAgain drops it
  // instead of loading it.
  screens[0]!.show()
  const loads = screens.map(() => 0)
  for (const [i, { page: shown }] of screens.entries())
    await new Actions(session).fill(shown.content, async () => {
      // The first load of each page fails and later ones succeed, so the final [2, 1] means one
      // failure and one retry for the open page, and no retry for the other.
      if (++loads[i]! === 1) throw new Error('The cloud is away')
    })
  fillPagesAgain(session)
  fillPagesAgain(session)
  await expect.poll(() => screens[0]!.page.content.elements).toEqual([])
  expect(loads).toEqual([2, 1])
})

test('a page that was to be filled after an action isn’t when that has closed it', async () => {
  const { session, application } = openSession()
  application.classes.register('Info', Info)
  const actions = new Actions(session)
  const filled: boolean[] = []
  // A fill asked for during an action waits for its end. In the first round the page is still open
  // then and false is recorded; in the second it has been closed, so true never is.
  for (const closes of [false, true]) {
    const screen = session.createView('Info').show() as Info
    await actions.run(async () => {
      await actions.fill(screen.page.content, async () => void filled.push(closes))
      if (closes) await screen.close()
    })
  }
  expect(filled).toEqual([false])
})

test('the first tap while an action finishes waits for its end, and others are ignored', async () => {
  const { session } = openSession()
  const actions = new Actions(session)
  const done: string[] = []
  const tap = (name: string) => actions.run(async () => void done.push(name))
  await actions.run(async () => {
    await tap('early')
    // Only taps inside finish can wait, and only one of them: 'early' and 'late' come while the
    // action is busy but not finishing, and 'second' finds the place taken.
    await actions.finish(async () => {
      await tap('first')
      await tap('second')
      done.push('finished')
    })
    await tap('late')
  })
  expect(done).toEqual(['finished', 'first'])
  await actions.run(async () => {
    const work = actions.finish(async () => {
      // This tap was accepted, but the failure below drops it, so done stays as it was.
      await tap('in vain')
      throw new Error('The cloud is away')
    })
    await expect(work).rejects.toThrow('away')
  })
  expect(done).toEqual(['finished', 'first'])
})

test('whoever taps while an action finishes sees that he has to wait, and nobody else does', async () => {
  const { session } = openSession()
  const covered = vi.spyOn(session, 'popup').mockResolvedValue(1)
  const actions = new Actions(session)
  let seen: unknown
  await actions.run(() =>
    actions.finish(async () => {
      // Long enough for a cover to appear if finishing alone could bring one. Nobody has tapped
      // yet, so none may come.
      await session.sleep(2 * SHORT)
      expect(covered).not.toHaveBeenCalled()
      // The calls are copied when the waiting action starts, since the spy's own list goes on
      // growing.
      await actions.run(async () => void (seen = [...covered.mock.calls]))
      await expect.poll(() => covered.mock.calls).toHaveLength(1)
    }),
  )
  // It has gone when his action begins.
  expect(seen).toMatchObject([[{ type: 'loading' }], [{ type: 'loading', dismiss: true }]])
})

test('the user reads that his phone lacks something', async () => {
  const { session, sent } = openSession()
  const { socialSharing } = session.device
  // Not awaited here: the action ends only after the phone's error and the user's answer to the
  // popup, both given below.
  const shared = new Actions(session).run(async () => {
    await socialSharing.shareWithOptions({ message: 'Ciao' })
  })
  const [call] = await sent()
  const content = { error: 'Plugin not found', cbId: call?.cbId }
  // The error carries the cbId of the call sent before, which is how it finds the waiting share.
  socialSharing.handleEvent({ id: 'shareWithOptionsCB', content })
  const [popup] = await sent()
  const { cbId, options } = popup!.cnt as { cbId: string; options: { message: string } }
  expect(options.message).toBe('Funzione non disponibile')
  session.popupBoxReturn({ cbId, res: 0 })
  await shared
})
