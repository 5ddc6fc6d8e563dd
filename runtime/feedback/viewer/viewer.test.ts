/*
 * Checks, with a session that has the viewer registered, that reading the session logs is refused
 * to a visitor with an error.
 */
import { expect, test } from 'vitest'
import { openSession } from '../../../test/support/session'
import { offerViewer } from './open.cloud'
import { readDirLog } from './records.cloud'

test('a visitor who opens the viewer’s screens by their names reads nothing', async () => {
  const { session } = openSession({ offline: false, register: offerViewer })
  await expect(readDirLog(session, new Date(), new Date())).rejects.toThrow('Only whoever runs the server')
})
