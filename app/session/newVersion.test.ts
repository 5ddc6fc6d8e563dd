/*
 * Checks with a cloud whose build version differs from the phone's that hasOldPage asks for one
 * reload, and that loadNewPage, by remembering the cloud's version, prevents a second.
 */
import { expect, test } from 'vitest'
import { openAppCloud } from '../../test/support/appCloud'
import { hasOldPage, loadNewPage } from './newVersion'

test('a page that is older than the cloud is loaded again, but not for ever', async () => {
  const cloud = await openAppCloud({
    register(application) {
      application.info.buildVersion = application.isOffline() ? 'old' : 'new'
    },
  })
  const { phone } = await cloud.connect()
  expect(hasOldPage(phone)).toBe(true)
  loadNewPage(phone)
  expect(hasOldPage(phone)).toBe(false)
})
