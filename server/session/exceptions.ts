// The one handler for errors that no app code caught.

import { beautifyStack, plainText } from '../../common/texts'
import type { Application } from '../application'
import type { Session } from './session'

export type ExceptionHandler = (error: unknown) => void

/** An error on its way out of app code: `sid` tells whose session it left. */
export interface SessionError extends Error {
  sid?: string
}

/** What the app's hooks for failures get. Setting `terminate` ends the session, or on the cloud the whole process. */
export interface FailureOptions {
  exception: Error
  terminate?: boolean
}

/** What whoever still waits for an answer gets when the one asked has gone. Nobody is left to whom it would matter. */
export class EndedError extends Error {}

/** The same for those who wait for the user when the session ends. */
export class SessionEndedError extends EndedError {
  constructor() {
    super('The session has ended')
  }
}

const logged = new WeakSet<Error>()

export function toError(thrown: unknown): SessionError {
  const error = thrown instanceof Error ? thrown : new Error(plainText(thrown))
  beautifyStack(error)
  return error
}

/** True for the first who asks: an error goes to the log once, whatever way it takes. */
export function mustLog(error: Error): boolean {
  const isNew = !logged.has(error)
  logged.add(error)
  return isNew
}

export function makeExceptionHandler(application: Application): ExceptionHandler {
  return (thrown) => {
    if (thrown instanceof EndedError) return
    const error = toError(thrown)
    const session = findSession(application, error)
    if (mustLog(error)) {
      const message = `Caught app exception: ${error.message} - ${error.stack ?? ''}`
      application.log('WARN', message, 'App.startServerApp', session && { sid: session.logId })
    }
    session?.dttobj.addException('', error)
    session?.dttobj.endRequest()
    session?.analytics?.logException(error)
    askApp(application, session, error)
  }
}

/** In the phone's page every error is that of its one session. */
function findSession(application: Application, error: SessionError): Session | undefined {
  const { sessionMap } = application
  if (!application.isOffline()) return sessionMap.get(error.sid ?? '')
  return sessionMap.size === 1 ? [...sessionMap.values()][0] : undefined
}

function askApp(application: Application, session: Session | undefined, exception: Error): void {
  const options: FailureOptions = { exception }
  try {
    application.uncaughtExceptionHandler?.(options)
  } catch (error) {
    application.log('WARN', `UncaughtExceptionHandler app exception: ${toError(error).message}`)
  }
  if (!options.terminate) return
  application.log('INFO', "Application's process terminated by the user due to uncaught exception")
  if (application.isOffline()) session?.sendCommands([{ id: 'terminate' }])
  else if (application.parentType === 'ide')
    application.sendToHost({ type: 'closeApp', err: exception.message, stack: exception.stack })
  else application.host?.exit()
}
