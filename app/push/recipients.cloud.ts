// Finds the devices that a push message is for.

import { plainText } from '../../common/texts'
import { source, tableOf } from '../../runtime'
import type { QueryToken, Session } from '../../runtime'
import { Dispositivo } from '../tables/accountTables'
import { dbVyk } from '../tables/dbVyk'

export const dispositivo = source(Dispositivo, 'D')

/** The tokens of devices that fulfil the conditions on `dispositivo`. Devices without a token are left out. */
export async function tokensWhere(session: Session, ...where: QueryToken[]): Promise<string[]> {
  const rows = await dbVyk(session).rows({
    select: [dispositivo.TokenNotifiche],
    from: [tableOf(dispositivo)],
    where,
  })
  return rows.map(({ TokenNotifiche }) => plainText(TokenNotifiche ?? '')).filter(Boolean)
}
