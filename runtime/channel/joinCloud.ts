// Connects the session of an app to the cloud, which keeps its documents.

import { APP_NAME } from '../../common/hostProtocol'
import type { Session } from '../session/session'
import { autoConnectTypes } from './types'

const TIMEOUT = 30_000
const FIRST_RECONNECT_DELAY = 100

/**
 * From now on documents are loaded, saved and called on the cloud. `claim`: who the user is, as the app's `identify` reads it
 * there.
 */
export function joinCloud(session: Session, claim: object): void {
  const { application, sync } = session
  if (!sync) throw new Error('The session has no channel to the cloud')
  session.asksCloud = true
  // A session that runs on the cloud needn't store messages for later.
  if (session.runsLocally()) sync.dataStore = application.databaseList[0]
  sync.serverUrl ||= session.getParameter('syncServerUrl') ?? application.serverUrl
  sync.appName = APP_NAME
  sync.autoConnect = autoConnectTypes.alwaysConnected
  sync.connectionTimeout = TIMEOUT
  sync.autoReconnectTimeout = FIRST_RECONNECT_DELAY
  sync.DO.commandTimeout = TIMEOUT
  claimIdentity(session, claim)
  sync.enabled = true
}

/** The id of the launcher in which the app runs. For a plain browser, the server names one. */
export function launcherOf(session: Session): string | undefined {
  return session.application.info.launcherID ?? session.getParameter('launcherID')
}

/**
 * Changes what the phone says at its next connection. The present connection has made the change, so the cloud knows it there.
 * Only a user who leaves, and claims nothing any more, gets a new one at once.
 */
export function claimIdentity({ sync }: Session, claim: object): void {
  if (!sync) return
  const isLeaving = sync.enabled && isSomebody(sync.connectOptions) && !isSomebody(claim)
  sync.connectOptions = { ...claim }
  // The cloud knows the present connection as his.
  if (isLeaving) sync.run(() => sync.connection.renew())
  // Copies of documents are those of one user.
  sync.DO.startSynchronization()
}

/** The channel itself adds the hash of its tables. */
function isSomebody(claim: object): boolean {
  return Object.entries(claim).some(([name, value]) => name !== 'DOHash' && Boolean(value))
}
