// A list of a million rows should open and scroll like one of ten.

import pg from 'pg'
import { Application } from '../runtime/application/application'
import { DataMap } from '../runtime/dataMaps/dataMap'
import { PostgresPools } from '../runtime/database/postgres/pools'
import { postgresClass } from '../runtime/database/postgres/postgres'
import { field, table } from '../runtime/database/query'
import { dataMapLists } from '../runtime/values/runtime'
import { createView } from '../runtime/view/createView'
import { box, screenOf } from '../runtime/view/design'
import { launchBrowser } from '../test/support/browser'
import { addModule } from '../test/support/page'
import { median } from './benchmark'
import type { Benchmark, Measurement } from './benchmark'
import type * as LongListPage from './longList.page'
import { withPostgres } from './postgres'

declare const kit: typeof LongListPage

const ROWS = 1_000_000
const ROUNDS = 11
/** Milliseconds that the list may take longer than the statement that reads its first rows. */
const MARGIN = 100
/** Milliseconds of two frames. */
const UNSEEN = 2 * (1000 / 60)

export const benchmarks: Benchmark[] = [
  { name: 'the first rows of 1,000,000, against a plain select and 100 ms', target: 1, run: measureOpening },
  {
    name: 'an empty part of the list after a quick flick, against two frames',
    target: 1,
    run: measureFlicks,
  },
]

class People extends screenOf('People', { list: box({ children: { person: box() } }) }) {
  people!: DataMap

  override onBuild(): void {
    const columns = [
      { name: 'Numero', datatype: 'i', pk: true, unbound: false },
      { name: 'Nome', datatype: 'vc', nullable: false, unbound: false },
    ] as const
    this.people = this.addPart(
      new DataMap(this, {
        name: 'people',
        schema: { p: columns },
        query: { type: 's', dm: 'Town', select: [field('Numero'), field('Nome')], from: [table('Person')] },
        orderBy: 'Nome',
        dataPagingMode: dataMapLists.dataPagingModes.keyset,
        dataPagingPreCount: true,
        useWindow: true,
      }),
    )
    this.people.onBind = () => {
      this.people.template = this.list.person
      this.people.linkElementToColumn('Nome', this.list.person)
    }
  }
}

function measureOpening(): Promise<Measurement> {
  return withPostgres(async (url) => {
    const pools = new PostgresPools()
    const client = new pg.Client(url)
    try {
      await client.connect()
      await client.query('create table "Person" ("Numero" integer primary key, "Nome" varchar not null)')
      await client.query(
        `insert into "Person" select n, 'Person ' || md5(n::text) from generate_series(1, ${ROWS}) n`,
      )
      await client.query('create index on "Person" ("Nome", "Numero")')
      await client.query('vacuum analyze "Person"')
      const session = new Application({ offline: false }).createSession()
      const database = new (postgresClass(pools))(session)
      database.setOptions(url)
      database.schema = { id: 'town', name: 'Town', type: '', cs: true, tables: [] }
      session.defaultInstance.set('Town', database)

      const select = 'select "Numero", "Nome" from "Person" order by "Nome", "Numero" limit 100'
      const times = { ours: [] as number[], plain: [] as number[] }
      for (let round = 0; round < ROUNDS; round++) {
        times.plain.push(await milliseconds(() => client.query(select)))
        const view = createView(People, session)
        times.ours.push(await milliseconds(() => showFirst(view)))
        if (view.people.count !== ROWS) throw new Error(`${view.people.count} rows`)
        await view.close()
      }
      const [ours, plain] = [median(times.ours), median(times.plain)]
      return {
        ratio: ours / (plain + MARGIN),
        notes: `${ours.toFixed(0)} ms, the select alone ${plain.toFixed(0)} ms`,
      }
    } finally {
      await client.end()
      await pools.end()
    }
  })
}

async function showFirst({ people, list }: People): Promise<void> {
  await people.load()
  while (!list.elements?.length) await new Promise((resolve) => setImmediate(resolve))
}

async function milliseconds(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}

async function measureFlicks(): Promise<Measurement> {
  const browser = await launchBrowser()
  try {
    const page = await browser.newPage({ viewport: { width: 400, height: 800 } })
    await page.goto('about:blank')
    await addModule(page, 'bench/longList.page.ts', 'kit')
    const { blanks, slowestFrame, rows } = await page.evaluate(() => kit.flick())
    const longest = Math.max(...blanks)
    return {
      ratio: longest / UNSEEN,
      notes: `${longest.toFixed(0)} ms while ${rows.toFixed(0)} rows passed by, slowest frame ${slowestFrame.toFixed(0)} ms`,
    }
  } finally {
    await browser.close()
  }
}
