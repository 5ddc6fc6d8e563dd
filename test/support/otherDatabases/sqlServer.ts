// Stands in for an SQL Server. A published grammar judges the form of each statement, and H2 runs it. What H2 lacks or says
// otherwise is translated, so much only these tests can show.

import { once } from 'node:events'
import type { AddressInfo, Socket } from 'node:net'
import { mustHaveForm } from './grammar'
import { createH2Database } from './h2'
import type { H2Connection } from './h2'
import { NamedTurns } from './namedTurns'
import type { TestDatabase } from '../postgres'
import { tdsServer } from './tdsServer'
import type { Answer } from './tdsServer'

const NAME = String.raw`(\[[^\]]*\]|\w+)`
const RENAMED_COLUMN = RegExp(`^exec sp_rename N'${NAME}\\.${NAME}',`)
/** What creates or drops an index, with its condition. */
const INDEX = RegExp(`^(?:create unique|drop) index (?:if exists )?${NAME} on ${NAME}(?:.* where (.*))?$`)
const TRANSLATIONS: readonly (readonly [RegExp, string])[] = [
  [
    RegExp(`^exec sp_rename N'${NAME}\\.${NAME}', N'(.*)', 'COLUMN'$`),
    'alter table $1 alter column $2 rename to [$3]',
  ],
  [RegExp(`^exec sp_rename N'${NAME}', N'(.*)'$`), 'alter table $1 rename to [$2]'],
  [
    RegExp(
      `^declare @drop[^]*sys.default_constraints where .* = N'(.*)' and .*object_id\\(N'${NAME}'\\)[^]*$`,
    ),
    'alter table $2 alter column [$1] drop default',
  ],
  [
    RegExp(`^declare @drop[^]*sys.key_constraints where .*object_id\\(N'${NAME}'\\)[^]*$`),
    'alter table $1 drop primary key',
  ],
  [
    RegExp(`^alter table ${NAME} add default (.*) for ${NAME}$`),
    'alter table $1 alter column $3 set default $2',
  ],
  [RegExp(`^drop index if exists ${NAME} on ${NAME}$`), 'drop index if exists $1'],
  [/^(create unique index .*) where .*/, '$1'],
  [/^(alter table .* add .*) with values$/, '$1'],
  [/^save transaction /, 'savepoint '],
  [/^rollback transaction (?=part)/, 'rollback to savepoint '],
  [
    /^select name as "name" from sys.columns\nwhere is_identity = 1 and object_id = object_id\('dbo\.\[?(.*?)\]?'\)/,
    "select column_name as \"name\" from INFORMATION_SCHEMA.COLUMNS where is_identity = 'YES' and table_name = '$1'",
  ],
  [/^(.* with \(updlock, rowlock\)[^]*)$/, '$1 for update'],
  // Here this is the same.
  [/^delete (\S+) from (\S+) \1/, 'delete from $2 $1'],
  [/\bRC\.(\w+)_RULE/g, "replace(RC.$1_RULE, 'RESTRICT', 'NO ACTION')"],
  [/\bidentity\b/, 'generated always as identity'],
  [/^set identity_insert [^]*?;\n(insert [^]*?\))( values )/, '$1 overriding system value$2'],
  [/, '\[', '\[\[\]'\)\)/g, ", '[', '[[]')) escape ''"],
  [/\bCONVERT\(nvarchar\(max\), (.*?), \d+\)/g, 'CAST($1 AS nvarchar(max))'],
  [/\bREPLICATE\(/g, 'REPEAT('],
  [/\bSTDEV\(/g, 'STDDEV_SAMP('],
  [/\bROUND(?=\([^]*, \d+, 1\))/g, 'TRUNC'],
  [/, (\d+), 1\)/g, ', $1)'],
  [/\bSYSUTCDATETIME\(\)/g, 'LOCALTIMESTAMP(3)'],
  [/\bDATEPART\((\w+), /g, 'EXTRACT($1 FROM '],
  [/@@DATEFIRST/g, '7'],
  [/@P(\d+)/g, '$$$1'],
]

/** The views of the standard have their names in capitals, which count, and lack one of their columns. */
const UNKNOWN_COLUMN = /[ .](?:table|column|constraint)_\w+|POSITION_IN_UNIQUE_CONSTRAINT/

const FUNCTIONS = [`create alias dbo.DATEFROMPARTS for 'java.time.LocalDate.of(int,int,int)'`]

export async function createSqlServerDatabase(): Promise<TestDatabase> {
  const h2 = await createH2Database(
    ['set mode MSSQLServer', 'create schema dbo', ...FUNCTIONS],
    ['set schema dbo'],
  )
  const connections = new WeakMap<object, H2Connection>()
  const locks = new NamedTurns()
  /** The unique indexes with a condition, by their tables and names. */
  const conditions = new Map<string, string>()
  const server = tdsServer(async (sql, parameters, socket) => {
    if (/^(?:set (?!identity)|SELECT 1;$)/.test(sql)) return []
    const connection = connections.get(socket) ?? connect(socket as Socket)
    if (['begin', 'commit', 'rollback'].includes(sql)) {
      await connection.run(sql)
      if (sql !== 'begin') locks.freeAll(socket)
      return [{ count: 0 }]
    }
    await mustHaveForm('TSQL', sql)
    const [unknown] = (sql.includes('INFORMATION_SCHEMA') && UNKNOWN_COLUMN.exec(sql)) || []
    if (unknown) throw new Error(`Invalid column name: ${unknown}`)
    const [, index, indexed, condition] = INDEX.exec(sql) ?? []
    if (condition) conditions.set(`${indexed}.${index}`, condition)
    else if (index) conditions.delete(`${indexed}.${index}`)
    const [, owner, column = ''] = RENAMED_COLUMN.exec(sql) ?? []
    for (const [name, text] of conditions)
      if (name.startsWith(`${owner}.`) && text.includes(`${column} is not null`))
        throw new Error(`${column} cannot be renamed because it participates in enforced dependencies`)
    if (hasIdleOrder(sql)) throw new Error('The ORDER BY clause is invalid in derived tables')
    if (sql.startsWith('select db_id')) return [{ rows: [{ id: 1 }], count: 1 }]
    if (sql.includes('applock')) return [await lock(sql, String(parameters[0]), socket)]
    const answers: Answer[] = []
    for (const statement of sql.split(/;\n(?=select cast)/)) {
      const translated = TRANSLATIONS.reduce(
        (text, [pattern, other]) => text.replace(pattern, other),
        statement,
      )
      const places = parameters.length > 0 ? new Set(translated.match(/\$\d+/g)) : []
      const used = [...places].map((place) => parameters[Number(place.slice(1)) - 1])
      const { rows, count } = await connection.run(translated, used)
      answers.push(/^select/i.test(statement) ? { rows, count } : { count })
    }
    return answers
  }).listen(0, '127.0.0.1')
  await once(server, 'listening')

  function connect(socket: Socket): H2Connection {
    const connection = h2.take()
    connections.set(socket, connection)
    socket.once('close', () => {
      locks.freeAll(socket)
      connection.run('rollback').then(
        () => h2.giveBack(connection),
        () => undefined,
      )
    })
    return connection
  }

  async function lock(sql: string, name: string, owner: object): Promise<Answer> {
    const [key, patience] = [`${/N'(\w+) '/.exec(sql)![1]} ${name}`, Number(/Timeout = (\d+)/.exec(sql)?.[1])]
    if (sql.includes('sp_releaseapplock')) {
      locks.free(key, owner)
      return { count: 0 }
    }
    return { rows: [{ taken: Number(await locks.take(key, owner, patience)) }], count: 1 }
  }

  const { port } = server.address() as AddressInfo
  return {
    url: `mssql://sa:sa@127.0.0.1:${port}/shop?encrypt=false`,
    async drop() {
      server.close()
      await h2.drop()
    },
  }
}

/** A select inside another one may only be ordered to choose its first rows. */
function hasIdleOrder(sql: string): boolean {
  let text = sql.replaceAll(/'[^']*'/g, '')
  for (;;) {
    const [inner] = /\([^()]*\)/.exec(text) ?? []
    if (!inner) return false
    if (/^\(\s*select\b[^]*\border by\b/i.test(inner) && !/\b(?:top|offset)\b/i.test(inner)) return true
    text = text.replace(inner, '')
  }
}
