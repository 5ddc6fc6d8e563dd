// Finds out who a phone is. It sends the login record that it holds; only the one whose stored password it knows counts.

import { isGuid } from '../../common/ids'
import { plainText } from '../../common/texts'
import { isRecord, parseObject } from '../../common/values'
import { field, op, table, value } from '../database/query'
import type { QueryObject } from '../database/query'
import type { RowSchema } from '../database/rows'
import type { Session } from '../session/session'
import type { Visitor } from '../sync/access'
import { dbVyk } from './DBVyk/dbVyk'

const SCHEMA: RowSchema = {
  columns: new Map([
    ['Codice', { datatype: 'id' }],
    ['IDCodice', { datatype: 'id' }],
    ['IDApp', { datatype: 'vc' }],
    ['Ruolo', { datatype: 'i' }],
    ['Pwd', { datatype: 'vc' }],
  ]),
}

/** Nobody else can know the id that a phone has drawn for its guest, so whoever names it is that guest. */
export async function identify(
  session: Session,
  options: Readonly<Record<string, unknown>>,
): Promise<Visitor> {
  const visitor = new Map<string, string | number>()
  if (typeof options.idGuest === 'string' && isGuid(options.idGuest)) visitor.set('guest', options.idGuest)
  const login = parseObject(options.objUte)
  if (!isRecord(login) || typeof login.Codice !== 'string' || !isGuid(login.Codice)) return visitor
  const user = await loadLogin(session, login.Codice)
  if (!user?.Pwd || user.Pwd !== login.Pwd) return visitor
  visitor.delete('guest')
  visitor.set('user', String(user.Codice))
  if (user.IDCodice) visitor.set('profile', plainText(user.IDCodice))
  if (user.IDApp) visitor.set('app', plainText(user.IDApp))
  if (user.Ruolo) visitor.set('role', Number(user.Ruolo))
  return visitor
}

async function loadLogin(session: Session, code: string): Promise<Record<string, unknown> | undefined> {
  const database = dbVyk(session)
  const query: QueryObject = {
    type: 's',
    select: [...SCHEMA.columns.keys()].map((name) => field(name)),
    from: [table('Utente')],
    where: [op('=', field('Codice'), value(code))],
  }
  const parameters: unknown[] = []
  const text = database.createSqlStatement(query, parameters)
  return database.getRows(await database.executeSQL(text, true, parameters), SCHEMA)[0]
}
