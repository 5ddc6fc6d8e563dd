// Joins a phone's session to the cloud, where the app's documents live.

import { generateUID36 } from '../../common/ids'
import type { Session } from '../session/session'
import { autoConnectTypes } from '../sync/types'

const APP_NAME = 'BE'
const TIMEOUT = 30_000
const FIRST_RECONNECT_DELAY = 100

/** From here on documents are loaded, saved and called on the cloud. */
export function joinCloud(session: Session): void {
  const { sync, application } = session
  if (!sync) throw new Error('The session has no channel to the cloud')
  application.documents.remote = true
  sync.dataStore = 'DBVyk'
  sync.serverUrl ||= session.getParameter('syncServerUrl') ?? ''
  sync.appName = APP_NAME
  sync.autoConnect = autoConnectTypes.alwaysConnected
  sync.connectionTimeout = TIMEOUT
  sync.autoReconnectTimeout = FIRST_RECONNECT_DELAY
  sync.DO.commandTimeout = TIMEOUT
  sync.enabled = true
}

/** Tells the cloud who the user is now, after each login and logout. `login`: the user's record with its password. */
export function presentUser(session: Session, login: object | null, guest = generateUID36()): void {
  const { sync } = session
  if (!sync) return
  sync.enabled = false
  sync.connectOptions = login ? { objUte: login } : { idGuest: guest }
  sync.enabled = true
}
