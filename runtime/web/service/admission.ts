// Lets a program in. It is a visitor like a phone: another session of this process serves it, which asks for its rights.

import { fromBase64 } from '../../../common/buffers'
import type { Application } from '../../application/application'
import { StatusError } from '../../errors/statusError'
import type { Session } from '../../session/session'
import { serviceError } from './serviceErrors'

export interface Login {
  readonly name: string
  readonly password: string
}

/** `later`: there were too many wrong passwords. */
export type Admission = 'admitted' | 'refused' | 'later'

declare module '../../application/application' {
  interface Application {
    /**
     * Connects the session of a program to the cloud, and signs in whom it has named. Without a name it stays a stranger.
     */
    admitProgram?: (session: Session, login: Login | undefined) => Promise<Admission>
  }
}

/** Gives whether the program has named somebody. */
export async function admit(session: Session, authorization: string | undefined): Promise<boolean> {
  const { application, sync } = session
  const login = authorization === undefined ? undefined : readLogin(authorization)
  const admission = await admitProgram(application, session, login)
  if (admission !== 'admitted') throw serviceError(admission === 'later' ? 'tooManyTries' : 'wrongPassword')
  const isConnected = await sync?.connect()
  const serving = application.sessionMap.get(sync?.sessid ?? '')
  if (!isConnected || !serving) throw new StatusError('The server can’t answer now', 503)
  serving.isWebApi = true
  return login !== undefined
}

function admitProgram(
  { admitProgram: ask }: Application,
  session: Session,
  login: Login | undefined,
): Promise<Admission> {
  if (!ask) throw serviceError('disabledService', '')
  return ask(session, login)
}

function readLogin(authorization: string): Login {
  const [, encoded = ''] = /^basic\s+([\w+/=-]+)\s*$/i.exec(authorization) ?? []
  let text = ''
  try {
    text = fromBase64(encoded)
    // Old programs write each letter as one byte.
    if (text.includes('\u{fffd}')) text = fromBase64(encoded, { encoding: 'ascii' })
  } catch {
    // What can't be read is nobody's password.
  }
  const colon = text.indexOf(':')
  if (colon < 0) throw serviceError('wrongPassword')
  return { name: text.slice(0, colon), password: text.slice(colon + 1) }
}
