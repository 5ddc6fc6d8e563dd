import { withoutValues } from '../../../runtime/trace/withoutValues'
import type { Grammar } from './grammarServer'
import { sharedServer } from './mariadb'

/** The shapes of statements that were found right. */
const known = new Set<string>()

/** Fails when the published grammar doesn't take the statement. */
export async function mustHaveForm(grammar: Grammar, sql: string): Promise<void> {
  const shape = `${grammar} ${withoutValues(sql).replaceAll(/\[[^\]]*\]|"[^"]*"/g, 'name')}`
  if (known.has(shape)) return
  const answer = await fetch(`${await sharedServer('grammars')}/${grammar}`, { method: 'POST', body: sql })
  const fault = await answer.text()
  if (fault) throw new Error(`The grammar doesn't take this: ${fault}\n${sql}`)
  known.add(shape)
}
