// Fills the new database with invented shops.

import type { Database, Session } from '../../../runtime'
import { Kind } from './copies'
import { Shop } from './shops'
import { bottega } from './tables'

/** Where they are, and where everybody lives who registers. */
export const TOWN = 'Borgo'

const KINDS = { Bar: 'Caffè', Fioreria: 'Fiori', Forno: 'Pane', Gelateria: 'Gelato', Pizzeria: 'Pizza' }
const FAMILIES = ['Bianchi', 'Conti', 'Esposito', 'Ferri', 'Greco', 'Leone', 'Marini', 'Neri', 'Rossi']

export async function addFirstShops(session: Session): Promise<void> {
  const database = session.getDefaultInstance(bottega.name) as Database
  await database.transaction(async () => {
    // Other hosts begin at the same moment.
    await database.lock('first shops')
    if ((await Kind.loadCollection(session, {})).length > 0) return
    for (const [kind, title] of Object.entries(KINDS)) {
      await store(new Kind(session, { id: kind, title }))
      for (const family of FAMILIES)
        await store(new Shop(session, { title: `${kind} ${family}`, kind, town: TOWN }))
    }
  })
}

async function store(document: Kind | Shop): Promise<void> {
  document.inserted = true
  if (!(await document.save())) throw new Error(document.getDocErrors())
}
