// A test may try the session, if the server is one for developers. Everybody else learns nothing by these events.

import type { Session } from './session'

type TestEvent = (session: Session, content: unknown) => unknown

/** Only servers for developers load this. */
const ofTagging =
  (name: 'getTestProperties' | 'setTaggingData' | 'calculateTagResults'): TestEvent =>
  async (session, content) =>
    (await import('../testing/tagging'))[name](session, content)

/** Allowed while a test is on. */
export const TEST_EVENTS: ReadonlyMap<string, TestEvent> = new Map<string, TestEvent>([
  ['getTestProperties', ofTagging('getTestProperties')],
  ['setTaggingData', ofTagging('setTaggingData')],
  ['calculateTagResults', ofTagging('calculateTagResults')],
  ['saveTaggingData', (session, content) => session.saveTaggingData?.(content)],
  ['saveTestAuto', (session, content) => session.saveTestAuto?.(content)],
  ['initTestAuto', (session) => session.initTestAuto?.()],
  ['playTestAuto', (session, content) => session.playTestAuto?.(content)],
  ['stepForwardTestAuto', (session) => session.stepForwardTestAuto?.()],
])

export function beginTest(session: Session): void {
  session.testAuto ||= session.getParameter('development') === 'true'
}

/** The test counts the failures of the app. */
export function tellTest(session: Session, { message: msg, stack }: Error, isUncaught = false): void {
  const cnt = { msg, stack, ...(isUncaught && { uncought: true }) }
  if (session.testAuto) session.sendCommands([{ id: 'sendExceptionToTestAuto', cnt }])
}
