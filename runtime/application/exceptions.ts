// The one handler for errors that no app code caught.

import { beautifyStack, plainText } from '../../common/texts'
import type { Application } from './application'
import type { Session } from '../session/session'

export type ExceptionHandler = (error: unknown) => void

/** An error that has left app code. `sid` tells whose session it was. */
export interface SessionError extends Error {
  sid?: string
}

/**
 * What the app's hooks for failures get. A hook that sets `terminate` ends the session, or on the cloud the whole
 * process.
 */
export interface FailureOptions {
  exception: Error
  terminate?: boolean
}

/**
 * Thrown to code that still waits for an answer when the one who should give it has gone. Nobody needs to hear of it.
 */
export class EndedError extends Error {}

/** Thrown to code that still waits for the user when the session ends. */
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

/** The error's text for people outside. Errors of the system name files and addresses, which only the log may show. */
export function textForOthers(error: Error): string {
  return 'syscall' in error ? 'The server cannot do this now' : error.message
}

/** Whether the error still has to be logged. True only once for each error, whatever way it takes. */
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

/** A phone's page has only one session, so every error belongs to it. */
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
