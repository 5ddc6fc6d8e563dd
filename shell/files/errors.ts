// What apps read when the phone's file plugin refuses something.

import { isRecord } from '../../common/values'

export const NOT_FOUND = 'NOT_FOUND_ERR'

const CODES: ReadonlyMap<unknown, string> = new Map([
  ['OS-PLUG-FILE-0005', 'SYNTAX_ERR'],
  ['OS-PLUG-FILE-0006', 'ENCODING_ERR'],
  ['OS-PLUG-FILE-0007', 'SECURITY_ERR'],
  ['OS-PLUG-FILE-0008', NOT_FOUND],
  ['OS-PLUG-FILE-0010', 'PATH_EXISTS_ERR'],
  ['OS-PLUG-FILE-0011', NOT_FOUND],
  ['OS-PLUG-FILE-0012', 'INVALID_MODIFICATION_ERR'],
])
/** In browsers the errors have no codes. An iPhone tells its owner, in his language, why it finds nothing. */
const MISSING = /(does not exist|must exist)\.?$|^'(stat|readdir)' failed with/i

export function fileErrorText(error: unknown): string {
  const { code, message } = isRecord(error) ? error : { message: error }
  const text = String(message)
  return CODES.get(code) ?? (MISSING.test(text) ? NOT_FOUND : text)
}
