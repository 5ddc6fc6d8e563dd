// Messages that reach other sessions of the application. The hosting process carries them to other processes.

import { isNote } from '../copies/copyKeeper'
import type { Sync } from '../sync'
import type { SyncMessage } from '../types'
import { filterByTopics, isPersistent } from './messages'

/** Passes the message to the application's other sessions, and on the cloud to this session's own phone. */
export function broadcast(sync: Sync, message: SyncMessage): void {
  const { application, id: sid } = sync.app
  if (application.parentType === 'ide') {
    for (const session of application.sessionMap.values())
      if (session.id !== sid || sync.end.isPreview) sync.run(() => session.sync?.handleMessage(message))
    return
  }
  // A session with a cloud of its own has sent the message there. That one decides who hears it.
  if (application.parentType !== 'master' || sync.isClientProxy()) return
  const { fromProxy, ...msg } = message
  // The phone that has sent the message needn't get it back.
  if (!fromProxy) sync.run(() => receiveBroadcast(sync, message))
  const relApps = [sync.relatedApps ?? []].flat()
  application.sendToHost({
    type: 'syncBroad',
    cnt: relApps.length > 0 ? { sid, msg, relApps } : { sid, msg },
  })
}

export async function receiveBroadcast(sync: Sync, message: SyncMessage): Promise<void> {
  if (isNote(message)) {
    const copies = sync.app.application.copies?.cloud
    if (sync.isServer && copies?.concerns(sync.app, message)) copies.tell(sync.DO, message)
    return
  }
  const plugin = sync.plugin(message.class)
  if (plugin?.paused) {
    plugin.hasMissed ||= isPersistent(message)
    return
  }
  if (!(await filterByTopics(sync, message))) return
  if (plugin) await plugin.handleMessage(message)
  else await sync.end.hear(message)
}
