// Loads the app as somebody sees it who opens it for the first time, so that each walk begins at the same place.

import type { Client } from '../../client'
import { deleteCookie } from '../../browser/cookies'
import type { AppFrame } from '../appFrame'

/** Belongs to the development page itself. */
const OWN_COOKIE = /^preview/
const INTERVAL = 50
const PATIENCE = 60_000

export async function startFresh(frame: AppFrame): Promise<Client> {
  const { window: app, client: former } = frame
  app.localStorage.clear()
  app.sessionStorage.clear()
  for (const cookie of document.cookie.split('; ')) {
    const [name = ''] = cookie.split('=')
    if (name && !OWN_COOKIE.test(name)) deleteCookie(name, '')
  }
  app.location.reload()
  for (const start = performance.now(); performance.now() - start < PATIENCE;) {
    await new Promise((resolve) => setTimeout(resolve, INTERVAL))
    const { client } = frame
    if (client && client !== former && client.mainFrame.appStarted) return client
  }
  throw new Error('The app doesn’t start')
}
