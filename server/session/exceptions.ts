// The one handler for errors that no app code caught.

import { beautifyStack, plainText } from '../../common/texts'
import type { Application } from '../application'

export type ExceptionHandler = (error: unknown) => void

/** An error on its way out of app code: `sid` tells whose session it left. */
export interface SessionError extends Error {
  sid?: string
}

export function toError(thrown: unknown): SessionError {
  return thrown instanceof Error ? thrown : new Error(plainText(thrown))
}

export function makeExceptionHandler(application: Application): ExceptionHandler {
  return (thrown) => {
    const error = toError(thrown)
    beautifyStack(error)
    application.log(
      'WARN',
      `Caught app exception: ${error.message} - ${error.stack ?? ''}`,
      'App.startServerApp',
    )
  }
}
