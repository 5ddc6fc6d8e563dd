import type { DriverConnection } from './driver'

/** For client libraries that do one thing at a time: whatever is asked for meanwhile waits. */
export function inOrder(connection: DriverConnection): DriverConnection {
  let last: Promise<unknown> = Promise.resolve()
  const next = <T>(step: () => Promise<T>): Promise<T> => {
    const result = last.then(step)
    last = result.catch(() => undefined)
    return result
  }
  return {
    get usable() {
      return connection.usable
    },
    query: (sql, parameters, readOnly) => next(() => connection.query(sql, parameters, readOnly)),
    begin: () => next(() => connection.begin()),
    commit: () => next(() => connection.commit()),
    rollback: () => next(() => connection.rollback()),
    release: () => connection.release(),
  }
}
