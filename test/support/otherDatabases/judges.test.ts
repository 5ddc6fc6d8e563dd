// Who judges the statements for databases that can't be had here finds planted faults. Each judge knows only his part.

import { expect, onTestFinished, test } from 'vitest'
import { mustHaveForm } from './grammar'
import type { Grammar } from './grammarServer'
import { createH2Database } from './h2'

/**
 * Most of these would be right in another product, such as `limit` or backticks, and the last of
 * each list simply breaks off. Names of tables and columns don't matter here, because the grammars
 * know none.
 */
const FAULTS: Readonly<Record<Grammar, readonly string[]>> = {
  TSQL: [
    'select a from t limit 3',
    'select a from t order by a asc nulls last',
    'update t set a = 1 returning a',
    'insert into t (a) values (1) on conflict do nothing',
    'create table t (a int auto_increment)',
    'create table t (a int references u (b) on delete restrict)',
    'alter table t alter column a set default 1',
    'alter table t rename column a to b',
    'select `a` from t',
    'select a from',
  ],
  PLSQL: [
    'select a from t limit 3',
    'select top 3 a from t',
    'select [a] from t',
    'insert into t (a) values (1) on conflict do nothing',
    'create table t (a int auto_increment)',
    'create table t (a number(9) not null default 3)',
    'alter table t alter column a set default 1',
    'alter table t add constraint k foreign key (a) references u (b) on update cascade',
    'select a from t where a = @P1',
    'select a from',
  ],
}

test.each(Object.entries(FAULTS) as [Grammar, readonly string[]][])(
  'the grammar %s',
  async (grammar, faults) => {
    // Collects what the grammar wrongly takes, so a failing test shows all such statements at once
    // and not just the first.
    const missed: string[] = []
    for (const fault of faults)
      await mustHaveForm(grammar, fault).then(
        () => missed.push(fault),
        () => undefined,
      )
    expect(missed).toEqual([])
  },
)

test.each([
  ['MSSQLServer', 'select [Prezzo] + 1 as x from [Listino]'],
  ['Oracle', 'select "Prezzo" + 1 as x from "Listino"'],
])('H2 as %s', async (mode, sound) => {
  // The mode belongs to the whole database, so it is enough to set it once, as part of the
  // creation.
  const database = await createH2Database([`set mode ${mode}`])
  // Registered before the first statement, so the connections are closed even when an expectation
  // fails.
  onTestFinished(() => database.drop())
  const connection = database.take()
  const run = (sql: string) => connection.run(sql)
  await run(
    'create table "Listino" ("Codice" int primary key, "Prezzo" decimal(5,2), "Nome" varchar(5) not null)',
  )
  await run(`insert into "Listino" values (1, 9.5, 'pane')`)
  // A sound statement has to pass first, in the product's own way of quoting: otherwise the
  // failures below would prove nothing. 9.5 + 1 arrives as the number 10.5, since the client turns
  // decimals into numbers.
  expect((await run(sound)).rows).toEqual([{ x: 10.5 }])
  // In order: an unknown column, an unknown table, the key 1 a second time, six letters where five
  // fit, null in a column that forbids it, and text for a number. The last three use the free key
  // 2, so a duplicate can't be what makes them fail.
  for (const fault of [
    'select "Costo" from "Listino"',
    'select "Prezzo" from "Listini"',
    `insert into "Listino" values (1, 1, 'riso')`,
    `insert into "Listino" values (2, 1, 'farina')`,
    'insert into "Listino" values (2, 1, null)',
    `insert into "Listino" values (2, 'molto', 'riso')`,
  ])
    await expect(run(fault), fault).rejects.toThrow()
})
