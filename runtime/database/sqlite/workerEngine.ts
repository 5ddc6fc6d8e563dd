// Runs an engine in a worker, beside the page. There a long statement or a large commit holds up nobody who scrolls.

import type { SqliteConnection, SqliteEngine } from './engine'

interface Call {
  readonly id: number
  readonly name: string
  readonly method: 'open' | keyof SqliteConnection
  readonly args: readonly unknown[]
}

interface Answer {
  readonly id: number
  readonly result?: unknown
  readonly error?: unknown
}

interface Waiter {
  resolve(result: unknown): void
  reject(error: unknown): void
}

/** What page and worker have of each other. */
interface Port<Received> {
  onmessage: ((event: MessageEvent<Received>) => unknown) | null
  postMessage(message: unknown): void
}

/** The engine that `serveEngine` gives to this worker's page. */
export function engineOf(worker: Port<Answer> & Pick<Worker, 'onerror'>): SqliteEngine {
  const waiters = new Map<number, Waiter>()
  let calls = 0
  let failure: Error | undefined
  worker.onmessage = ({ data: { id, result, error } }) => {
    const waiter = waiters.get(id)
    waiters.delete(id)
    if (error === undefined) waiter?.resolve(result)
    else waiter?.reject(error)
  }
  // Only a worker that can't be loaded does this. All that goes wrong later is an answer.
  worker.onerror = () => {
    failure = new Error('The script of the database can’t be loaded')
    for (const waiter of waiters.values()) waiter.reject(failure)
  }
  const call = <T>(name: string, method: Call['method'], ...args: unknown[]): Promise<T> =>
    new Promise<unknown>((resolve, reject) => {
      if (failure) throw failure
      const message: Call = { id: ++calls, name, method, args }
      // oxlint-disable-next-line unicorn/require-post-message-target-origin
      worker.postMessage(message)
      waiters.set(message.id, { resolve, reject })
    }) as Promise<T>
  return {
    async open(name) {
      await call(name, 'open')
      return {
        query: (...args) => call(name, 'query', ...args),
        begin: () => call(name, 'begin'),
        commit: () => call(name, 'commit'),
        rollback: () => call(name, 'rollback'),
        close: () => call(name, 'close'),
      }
    },
  }
}

export function serveEngine(engine: SqliteEngine, page: Port<Call>): void {
  const opened = new Map<string, SqliteConnection>()
  const run = async ({ name, method, args }: Call): Promise<unknown> => {
    if (method !== 'open')
      return (opened.get(name)![method] as (...all: readonly unknown[]) => unknown)(...args)
    opened.set(name, await engine.open(name))
    return undefined
  }
  page.onmessage = async ({ data }) => {
    const { id } = data
    const answer = await run(data).then(
      (result): Answer => ({ id, result }),
      (error: unknown): Answer => ({ id, error }),
    )
    // oxlint-disable-next-line unicorn/require-post-message-target-origin
    page.postMessage(answer)
  }
}
