// What apps read when the phone's file plugin refuses something.

import { isRecord } from '../../common/values'

export const NOT_FOUND = 'NOT_FOUND_ERR'
/** Of a request. */
export const NO_ANSWER = 'unknown error'

const CODES: ReadonlyMap<unknown, string> = new Map([
  ['OS-PLUG-FILE-0005', 'SYNTAX_ERR'],
  ['OS-PLUG-FILE-0006', 'ENCODING_ERR'],
  ['OS-PLUG-FILE-0007', 'SECURITY_ERR'],
  ['OS-PLUG-FILE-0008', NOT_FOUND],
  ['OS-PLUG-FILE-0010', 'PATH_EXISTS_ERR'],
  ['OS-PLUG-FILE-0011', NOT_FOUND],
  ['OS-PLUG-FILE-0012', 'INVALID_MODIFICATION_ERR'],
])
const TRANSFER_CODES: ReadonlyMap<unknown, string> = new Map([
  ['OS-PLUG-FLTR-0005', 'INVALID_URL_ERR'],
  ['OS-PLUG-FLTR-0007', NOT_FOUND],
  ['OS-PLUG-FLTR-0008', 'CONNECTION_ERR'],
  ['OS-PLUG-FLTR-0009', 'NOT_MODIFIED_ERR'],
])
/** In browsers the errors have no codes. An iPhone tells its owner, in his language, why it finds nothing. */
const MISSING = /(does not exist|must exist)\.?$|^'(stat|readdir)' failed with/i

export function fileErrorText(error: unknown): string {
  const { code, message } = isRecord(error) ? error : { message: error }
  const text = String(message)
  return CODES.get(code) ?? (MISSING.test(text) ? NOT_FOUND : text)
}

/** What apps read when a picture or a sound doesn't get to its place. */
export function transferErrorText(error: unknown): string {
  const known = isRecord(error) ? TRANSFER_CODES.get(error.code) : undefined
  const text = known ?? fileErrorText(error)
  if (text === NO_ANSWER) return 'CONNECTION_ERR'
  return text === NOT_FOUND ? 'FILE_NOT_FOUND_ERR' : text
}
