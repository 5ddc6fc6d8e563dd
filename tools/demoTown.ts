// Fills a new database with an invented town.

import pg from 'pg'
import { DEMO_LAUNCHER, DEMO_LOGIN, DEMO_SHOPS } from '../test/app/demoTown'

const TOWN = 'DEMO'

/** Only where there is no tenant yet. */
export async function fillDemoTown(url: string): Promise<void> {
  const client = new pg.Client(url)
  await client.connect()
  try {
    if ((await client.query('select 1 from "App" limit 1')).rowCount) return
    await client.query('begin')
    await client.query(
      `insert into "Lingua" ("Codice", "Descrizione") values ('it', 'Italiano') on conflict do nothing`,
    )
    await client.query(
      `insert into "App" ("Codice", "IDLauncher", "Nome", "IDLinguaDefault") values ($1, $2, 'Città di prova', 'it')`,
      [TOWN, DEMO_LAUNCHER],
    )
    const category = crypto.randomUUID()
    await client.query('insert into "CategoriaNegozio" ("Codice", "IDApp") values ($1, $2)', [category, TOWN])
    await client.query(
      `insert into "Negozio" ("Codice", "IDApp", "Nome", "NomeBreve", "IDCategoria", "DataInserimento", "Evidenza", "Attivo")
       select gen_random_uuid(), $1, name, upper(rtrim(left(name, 12))), $2, now(), false, true from unnest($3::text[]) name`,
      [TOWN, category, DEMO_SHOPS],
    )
    await client.query(
      `insert into "Utente" ("Codice", "IDApp", "IDLingua", "Username", "Pwd", "Ruolo", "Email")
       values (gen_random_uuid(), $1, 'it', $2, $3, 1, 'prova@example.org')`,
      [TOWN, DEMO_LOGIN.username, DEMO_LOGIN.password],
    )
    await client.query('commit')
  } finally {
    await client.end()
  }
}
