// Keeps the connector running in a process of its own: starts it again whenever it ends, and takes back a change with which
// it can't join the cloud any more. Nobody may be near its machine.

import { fork } from 'node:child_process'
import { copyFile, rename, writeFile } from 'node:fs/promises'
import { setTimeout as delay } from 'node:timers/promises'

/** Tells the script that it is the connector, and not its keeper. */
export const RUN = 'run'
/** The connector ends with it when it can't begin. Another start wouldn't help. */
export const WRONG_SETTINGS = 2

type NewsOfConnector = { joined: true } | { changed: string }

const PAUSE = 1000
/** Milliseconds for a changed connector to join. */
const TRIAL = 60_000
const BEFORE = '.before'

/** Ends with the connector's last process. */
export async function keepRunning(script: string, configuration: string): Promise<never> {
  let [isStopping, changed] = [false, new Set<string>()]
  for (let isFirst = true; ; isFirst = false) {
    const trial = changed
    changed = new Set()
    const child = fork(script, [configuration, RUN])
    const stop = (): void => {
      isStopping = true
      child.kill('SIGTERM')
    }
    let hasJoined = false
    child.on('message', (news: NewsOfConnector) => {
      if ('joined' in news) hasJoined = true
      else changed.add(news.changed)
    })
    for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, stop)
    const timeUp = setTimeout(() => trial.size > 0 && !hasJoined && child.kill('SIGKILL'), TRIAL)
    const code = await new Promise((done) => child.once('exit', done))
    clearTimeout(timeUp)
    for (const signal of ['SIGINT', 'SIGTERM'] as const) process.off(signal, stop)
    if (isStopping) process.exit()
    if (trial.size > 0 && !hasJoined) {
      console.log('The changed connector could not join. It goes on as it was before')
      for (const file of trial) await rename(file + BEFORE, file)
    } else if (isFirst && code === WRONG_SETTINGS) process.exit(code)
    await delay(PAUSE)
  }
}

/**
 * Replaces the file. The next start tries it. `changed`: the files that this process has replaced before. Nobody has tried
 * what they hold now, so their copies stay what they were.
 */
export async function changeFile(
  file: string,
  content: string | Uint8Array,
  changed: Set<string>,
): Promise<void> {
  if (!changed.has(file)) await copyFile(file, file + BEFORE)
  changed.add(file)
  const fresh = `${file}.new`
  // The configuration has passwords.
  await writeFile(fresh, content, { mode: 0o600 })
  await rename(fresh, file)
  await tellKeeper({ changed: file })
}

/** Resolves when the keeper will surely hear of it. */
export async function tellKeeper(news: NewsOfConnector): Promise<void> {
  await new Promise((done) => process.send?.(news, undefined, undefined, done) ?? done(undefined))
}
