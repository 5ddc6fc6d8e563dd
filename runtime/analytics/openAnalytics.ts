// Begins to record how a session is used. What does that is only loaded where the owner has named a statistics server.

import type { ServerAddress } from './server'
import type { Session } from './session'
import type { UsageRecorder } from './usageRecorder'

/** Milliseconds. What the server hasn't taken is offered again. */
const SEND_INTERVAL = 17_000

/** The recorders of each application that are on. One of them sends the files of all. */
const recorders = new WeakMap<object, Set<UsageRecorder>>()

export async function openAnalytics(session: Session, server: ServerAddress): Promise<UsageRecorder> {
  const { UsageRecorder: Recorder } = await import('./usageRecorder')
  const recorder = new Recorder(session)
  Object.assign(recorder, server)
  recorder.enabled = true
  sendFrom(session.application, recorder)
  return recorder
}

function sendFrom(application: object, recorder: UsageRecorder): void {
  const known = recorders.get(application)
  if (known) {
    known.add(recorder)
    return
  }
  const all = new Set([recorder])
  recorders.set(application, all)
  const timer = setInterval(() => {
    for (const one of all) if (!one.enabled) all.delete(one)
    const [first] = all
    if (first) first.start({ send: true })
    else {
      clearInterval(timer)
      recorders.delete(application)
    }
  }, SEND_INTERVAL)
}
