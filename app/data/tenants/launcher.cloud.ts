// Tells whoever starts the server when browsers would find no town there.

import type { Session } from '../../../runtime'
import { Appl } from './appl'

const MOST_NAMED = 5

export async function checkLauncher(session: Session): Promise<void> {
  const { application } = session
  const IDLauncher = application.params.launcherID ?? ''
  if (IDLauncher && (await Appl.loadCollection(session, { IDLauncher })).length > 0) return
  const known = Array.from(await Appl.loadCollection(session, {}), (town) => town.IDLauncher)
  const names = known.filter(Boolean).slice(0, MOST_NAMED).join(', ')
  application.log(
    'WARN',
    `LAUNCHER_ID names no town of this database, so browsers show none. ${names ? `Set it to the IDLauncher of one: ${names}` : 'The table "App" has no town yet'}`,
    'housekeeping',
  )
}
