// The one handler for errors that no app code caught.

import type { Session } from '../session/session'
import { tellTest } from '../session/tests'
import type { Application } from './application'
import { EndedError, mustLog, toError } from '../errors/exceptions'
import type { ExceptionHandler, FailureOptions, SessionError } from '../errors/exceptions'

/**
 * Logs and records the error before it asks the app, because the app's answer may end the process.
 */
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
    session?.analytics?.logException(error, { uncought: true })
    // Each session in the map is told, also when the error could be traced to none.
    for (const tried of application.sessionMap.values()) tellTest(tried, error, true)
    askApp(application, session, error)
  }
}

/** A phone's page has only one session, so every error belongs to it. */
function findSession(application: Application, error: SessionError): Session | undefined {
  const { sessionMap } = application
  // In the cloud many sessions share the process, so the error itself must bring the id of its
  // own.
  if (!application.isOffline()) return sessionMap.get(error.sid ?? '')
  return sessionMap.size === 1 ? [...sessionMap.values()][0] : undefined
}

/**
 * The app answers by setting `terminate` on the object that it is given. This is read after the
 * try, so a handler that sets it and then throws still ends the app. Its own error is only logged
 * and doesn't come back to the exception handler.
 */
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
