// Joins the app's session to the cloud, where its documents live.

import { APP_NAME } from '../../../common/hostProtocol'
import type { Session } from '../../session/session'
import { autoConnectTypes } from '../../sync/types'
import type { Claim } from './visitor'

const TIMEOUT = 30_000
const FIRST_RECONNECT_DELAY = 100

/** From here on documents are loaded, saved and called on the cloud. `claim`: who uses the app. */
export function joinCloud(session: Session, claim: Claim): void {
  const { sync } = session
  if (!sync) throw new Error('The session has no channel to the cloud')
  session.asksCloud = true
  // On the cloud itself no message needs to be kept for later.
  if (session.runsLocally()) sync.dataStore = 'DBVyk'
  sync.serverUrl ||= session.getParameter('syncServerUrl') ?? session.application.serverUrl
  sync.appName = APP_NAME
  sync.autoConnect = autoConnectTypes.alwaysConnected
  sync.connectionTimeout = TIMEOUT
  sync.autoReconnectTimeout = FIRST_RECONNECT_DELAY
  sync.DO.commandTimeout = TIMEOUT
  claimIdentity(session, claim)
  sync.enabled = true
}

/** Which tenant's app this is: the native shell says it, or the server for a plain browser. */
export function launcherOf(session: Session): string | undefined {
  return session.application.info.launcherID ?? session.getParameter('launcherID')
}

/** What the phone says from the next connection on. The one that is open knows already, since it made the change. */
export function claimIdentity({ sync }: Session, claim: Claim): void {
  if (sync) sync.connectOptions = { ...claim }
}
