// Asks the hosting process to create databases, because this process has no right to.

import { msgTypeMap } from '../../common/hostProtocol'
import type { Application } from './application'

interface Creation {
  done: Promise<void>
  settle(error: string | undefined): void
}

export class DatabaseCreation {
  private readonly running = new Map<string, Creation>()

  constructor(private readonly application: Application) {}

  /** Resolves once the database exists. */
  ask(dbname: string): Promise<void> {
    const known = this.running.get(dbname)
    if (known) return known.done
    let settle: Creation['settle'] = () => undefined
    const done = new Promise<void>((resolve, reject) => {
      settle = (error) => (error ? reject(new Error(error)) : resolve())
    })
    this.running.set(dbname, { done, settle })
    this.application.sendToHost({ type: msgTypeMap.createDB, dbname })
    return done
  }

  answer(dbname: string, error: string | undefined): void {
    const creation = this.running.get(dbname)
    this.running.delete(dbname)
    if (creation) creation.settle(error)
    else this.application.log('WARN', "Can't route CreateDBResult: callback not found", undefined, { dbname })
  }
}
