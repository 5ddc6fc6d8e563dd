import { expect, test } from 'vitest'
import { openSession } from '../../../test/support/session'
import { stores } from '../../../test/support/databases'
import { DataMap } from '../../data/dataMap'
import { registerDocuments } from '../../do/documentClass'
import { definition } from '../DBVyk/definition'
import { VFasceOrarie } from './shops/vFasceOrarie'
test('view', async () => {
  const store = await stores.PostgreSQL()
  const { session } = openSession({
    offline: false,
    register: (a) => {
      a.classes.register('DataMap', DataMap)
      registerDocuments(a, [VFasceOrarie])
    },
  })
  const db = store.open(definition)
  await db.updateSchema()
  session.defaultInstance.set('DBVyk', db)
  const id = crypto.randomUUID()
  await db
    .executeSQL(`insert into "App" ("Codice","IDLinguaDefault","Nome") values ('vyk1','ITA','x')`, false)
    .catch((e) => console.log(String(e)))
  await db.executeSQL(
    `insert into "FasciaOraria" ("Codice","IDApp","Dalle","Alle","Attivo") values ('${id}','vyk1','10:00','11:00',true)`,
    false,
  )
  for (const [l, d] of [
    ['ITA', 'mattina'],
    ['ENG', 'morning'],
  ])
    await db.executeSQL(
      `insert into "FasciaOrariaLingua" ("Codice","IDFasciaOraria","IDLingua","Descrizione") values ('${crypto.randomUUID()}','${id}','${l}','${d}')`,
      false,
    )
  Object.assign(session, { utente: { IDLinguaApp: 'ENG' } })
  const all = await VFasceOrarie.loadCollection(session, {})
  const [first] = [...all]
  const text: string | null | undefined = first?.Descrizione
  expect([all.length, text, first?.Attivo, first?.IDLingua]).toEqual([1, 'morning', true, 'ENG'])
  await store.close()
})
