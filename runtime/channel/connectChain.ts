// Calls the hooks around each attempt to connect: first the channel's own, then those of the plugins, in their order.

import { toError } from '../errors/exceptions'
import type { Sync } from './sync'
import type { ConnectOutcome, ConnectRequest } from './types'

/** The trace shows only so much, because the other end writes half of the record. */
const LONGEST_RECORD = 5000

/** An error of a hook doesn't stop the attempt. */
export async function beforeConnect(sync: Sync, request: ConnectRequest): Promise<void> {
  const steps = [
    () => sync.beforeConnect?.(request),
    ...sync.plugins.map((plugin) => () => plugin.fireBeforeConnect(request)),
  ]
  for (const step of steps) {
    try {
      await step()
    } catch (error) {
      sync.app.dttobj.addException('', toError(error))
    }
  }
}

/** Calls all hooks, even if some report errors. Resolves with the first error. */
export async function onConnect(sync: Sync, outcome: ConnectOutcome): Promise<unknown> {
  const errors: unknown[] = []
  outcome.skip = true
  try {
    await sync.onConnect?.(outcome)
    // The channel's own messages are sent again only if the app's hook asks for that.
    if (outcome.success && !outcome.skip) sync.run(() => replayOwnMessages(sync))
  } catch (error) {
    errors.push(error)
  }
  for (const plugin of sync.plugins) {
    outcome.skip = false
    try {
      await plugin.fireOnConnect(outcome)
    } catch (error) {
      errors.push(error)
    }
  }
  return errors[0]
}

export async function onDisconnect(sync: Sync): Promise<void> {
  sync.perfLog.disconnect()
  if (sync.isClientProxy() && sync.performanceLogEnabled) sync.app.analytics?.logSyncPerformance()
  sync.run(() => sync.onDisconnect?.())
  for (const plugin of sync.plugins) sync.run(() => plugin.fireOnDisconnect())
  const { log } = sync.perfLog
  if (sync.performanceLogEnabled && log.hasErrors) {
    sync.warn(
      `Sync.fireOnDisconnect: Synchronization's session ended with errors; performanceLog: ${JSON.stringify(log).slice(0, LONGEST_RECORD)}`,
    )
  }
  for (const answer of sync.disconnectCallers.splice(0)) answer()
}

async function replayOwnMessages(sync: Sync): Promise<void> {
  await sync.sendStoredMessages()
  await sync.requestStoredMessages()
}
