// How a session ends: by the app, by the user closing the page, or after a time without any message.

import { msgTypeMap } from '../../common/hostProtocol'
import type { TerminateOptions } from '../../common/hostProtocol'
import type { SessionDatabase } from './neighbours'
import type { Session } from './session'
import { inBackground } from '../errors/inBackground'

/** Milliseconds in which the last commands reach the renderer. */
const NOTICE_DELAY = 100
const REPORTED_TIMEOUT = 60_000

export async function terminate(session: Session, options: TerminateOptions = {}): Promise<boolean> {
  if (session.terminating) return false
  const { msg, timeout, force = false, skipClose } = options
  if (session.hasInterface) {
    if (msg) session.alert(msg)
    if (timeout) {
      await session.sleep(timeout)
      return terminate(session, { force, skipClose })
    }
  }
  let answer: unknown
  inBackground(session, () => (answer = session.onTerminate?.()))
  // A page that closes runs no later turn. This therefore waits only for a hook that is asynchronous.
  if (!force && answer instanceof Promise) answer = await answer.catch(() => undefined)
  if ((answer === false && !force) || session.terminating) return false
  end(session, skipClose)
  return true
}

function end(session: Session, skipClose: boolean | undefined): void {
  const { application, hasInterface } = session
  session.terminating = true
  for (const view of session.views) view.closeWithParent()
  for (const instance of session.defaultInstance.values())
    if (isDatabase(instance)) inBackground(session, () => instance.closeConnection())
  inBackground(session, () => session.sync?.handleAppTerminate())
  session.release()
  if (hasInterface) session.sendCommands([{ id: 'terminate', cnt: { skipClose } }])
  if (!application.isOffline()) setTimeout(() => tellHost(session, hasInterface), NOTICE_DELAY)
  session.analytics?.terminate()
}

function tellHost(session: Session, hasInterface: boolean): void {
  const { application, id: sid } = session
  // The host may have ended the session already.
  if (application.sessionMap.get(sid) !== session) return
  if (application.parentType !== 'ide') application.sendToHost({ type: msgTypeMap.deleteSession, sid })
  else if (hasInterface) application.sendToHost({ type: 'closeApp' })
  else application.deleteSession(sid)
}

function isDatabase(instance: object): instance is SessionDatabase {
  return 'closeConnection' in instance
}

/** Ends a session after a time without any message of a renderer. It does nothing until the app sets that time. */
export class SessionTimeout {
  private chosen: number | undefined
  private timer: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly session: Session) {}

  get duration(): number {
    return this.chosen ?? REPORTED_TIMEOUT
  }

  set duration(duration: number) {
    if (duration === this.chosen) return
    this.chosen = duration
    this.restart()
    this.session.tellHost({ sessionTimeout: duration })
  }

  restart(): void {
    this.stop()
    const { session } = this
    if (!this.chosen || !session.runningSession || session.terminating) return
    this.timer = setTimeout(
      () => inBackground(session, () => session.terminate({ force: true })),
      this.chosen,
    )
  }

  stop(): void {
    clearTimeout(this.timer)
  }
}
