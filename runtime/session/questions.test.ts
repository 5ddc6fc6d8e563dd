/*
 * Questions to the user or the page are taken here from call to answer. A call such as `confirm`
 * sends a command with a callback id, and its promise settles when an event brings that id back.
 * The tests therefore wait for `sent()`, which gives the commands that came since its last call,
 * before they can answer. Answers go in through `processAppMessage`, or through the device's
 * `notification` inside the native shell.
 */
import { expect, test, vi } from 'vitest'
import type { ClientCommand, ClientEvent } from '../../common/protocol'
import { openSession } from '../../test/support/session'
import { processAppMessage } from '../entry/messageIntake'

function callbackId(command: ClientCommand | undefined): string {
  return (command as { cnt: { cbId: string } }).cnt.cbId
}

/**
 * The id is spread last, so nothing in `result` can replace it. Without a command `callbackId`
 * throws, and the test stops here.
 */
function answer(command: ClientCommand | undefined, result: object): ClientEvent {
  return { id: 'popupBoxReturn', content: { ...result, cbId: callbackId(command) } }
}

test('a question is answered once, and closed in the other renderers each time', async () => {
  const { application, session, sent } = openSession()
  const confirmed = session.confirm({ total: 3 })
  const failed = session.eval('nothing()')
  const [question, script] = await sent()
  expect(question).toMatchObject({ id: 'confirm', cnt: { txt: '{"total":3}' } })
  // The first answer takes the question out of the waiting ones, so the second finds nothing to
  // resolve. It still sends a `closePopup`.
  const content = [
    answer(question, { res: true }),
    answer(question, { res: false }),
    answer(script, { err: 'no' }),
  ]
  processAppMessage(application, { sid: 'S1', content })
  expect(await confirmed).toBe(true)
  await expect(failed).rejects.toThrow('no')
  const cbId = callbackId(question)
  // The script's answer sends a `closePopup` too, which the slice leaves out.
  expect((await sent()).slice(0, 2)).toEqual([
    { id: 'closePopup', cnt: cbId },
    { id: 'closePopup', cnt: cbId },
  ])
})

test('a page that is loaded again is asked what is still open', async () => {
  const { application, session, sent } = openSession()
  const start = (): void =>
    processAppMessage(application, { sid: 'S1', content: [{ id: 'onStart' }], master: true })
  start()
  const confirmed = session.confirm('Pago ora?')
  const opened = session.open('https://example.com/')
  const question = (await sent()).find(({ id }) => id === 'confirm')
  start()
  // Only the confirm comes again, with its old callback id, so an answer to either copy counts.
  // The `open` keeps waiting unasked until `terminate` rejects it.
  expect((await sent()).filter(({ id }) => id === 'confirm' || id === 'open')).toEqual([question])
  processAppMessage(application, { sid: 'S1', content: [answer(question, { res: true })] })
  expect(await confirmed).toBe(true)
  await session.terminate()
  await expect(opened).rejects.toThrow('ended')
})

test('inside the native shell its own dialogs ask', async () => {
  const { session, sent } = openSession()
  session.device.setProp({ _isInsideShell: true })
  const confirmed = session.confirm('Sicuro?')
  const name = session.prompt('Nome?', 'Ada')
  const cancelled = session.prompt('Note?', null)
  const [first, second, third] = await sent()
  expect([first, second, third]).toMatchObject([
    { obj: 'device-notification', id: 'confirm', cnt: { message: 'Sicuro?' } },
    { obj: 'device-notification', id: 'prompt', cnt: { message: 'Nome?', defaultText: 'Ada' } },
    { obj: 'device-notification', id: 'prompt', cnt: { message: 'Note?', defaultText: undefined } },
  ])
  // Buttons count from 1, and only 1 agrees: result 2 makes the confirm false, and button 2 drops
  // the typed "x".
  const { notification } = session.device
  notification.handleEvent({ id: 'confirmCB', content: { result: 2, cbId: first?.cbId } })
  notification.handleEvent({
    id: 'promptCB',
    content: { result: { buttonIndex: 1, input1: 'Eva' }, cbId: second?.cbId },
  })
  notification.handleEvent({
    id: 'promptCB',
    content: { result: { buttonIndex: 2, input1: 'x' }, cbId: third?.cbId },
  })
  expect([await confirmed, await name, await cancelled]).toEqual([false, 'Eva', undefined])
})

test('code that waits for the user is let go when the session ends, and nobody is told of an error', async () => {
  const { application, session } = openSession()
  const log = vi.spyOn(application, 'log').mockReturnValue()
  const released = vi.fn<() => void>()
  session.onStart = async () => {
    try {
      await session.confirm('Ancora?')
    } finally {
      released()
    }
  }
  processAppMessage(application, { sid: 'S1', content: [{ id: 'onStart' }] })
  // Lets `onStart` get as far as its question, so that `terminate` finds it waiting.
  await session.sleep(0)
  await session.terminate()
  await session.sleep(0)
  expect(released).toHaveBeenCalledTimes(1)
  // A question asked after the end is rejected at once instead of waiting for an answer that can't
  // come.
  await expect(session.confirm('E adesso?')).rejects.toThrow('ended')
  expect(log).not.toHaveBeenCalled()
})
