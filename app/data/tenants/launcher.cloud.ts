// Tells whoever starts the server when browsers would find no town there.

import type { Session } from '../../../runtime'
import { Appl } from './appl'

/**
 * Looks up the towns that have the server's `launcherID` and stays silent if there is exactly one.
 * Otherwise it logs a single warning, with advice that names a few codes or launcher IDs to choose
 * from.
 */
const MOST_NAMED = 5

export async function checkLauncher(session: Session): Promise<void> {
  const { application } = session
  const IDLauncher = application.params.launcherID ?? ''
  // Without a `launcherID` no query is made, and the case counts as "no town".
  const towns = IDLauncher ? [...(await Appl.loadCollection(session, { IDLauncher }))] : []
  if (towns.length === 1) return
  const [found, advice] =
    towns.length > 0
      ? ['several towns', `Give each an IDLauncher of its own: ${firstOf(towns.map((town) => town.Codice))}`]
      : ['no town', await adviceWithout(session)]
  application.log(
    'WARN',
    `LAUNCHER_ID names ${found} of this database, so browsers show none. ${advice}`,
    'housekeeping',
  )
}

async function adviceWithout(session: Session): Promise<string> {
  const known = firstOf(Array.from(await Appl.loadCollection(session, {}), (town) => town.IDLauncher))
  return known ? `Set it to the IDLauncher of one: ${known}` : 'The table "App" has no town yet'
}

function firstOf(names: readonly (string | null)[]): string {
  // Missing names are dropped before the cut, so they don't use up any of the five places.
  return names.filter(Boolean).slice(0, MOST_NAMED).join(', ')
}
