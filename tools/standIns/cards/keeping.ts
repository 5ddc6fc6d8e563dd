// Saves customers and their cards in a file, so that they are still there after the stand-in was started again.

import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import type { Account } from './account'

const KINDS = ['customers', 'cards', 'payments', 'setups', 'refunds'] as const

type Kept = Record<string, Record<(typeof KINDS)[number], [id: string, object: never][]>>

export function restoreAccounts(file: string, accounts: ReadonlyMap<string, Account>): void {
  if (!existsSync(file)) return
  const kept = JSON.parse(readFileSync(file, 'utf8')) as Kept
  for (const [name, account] of accounts)
    for (const kind of KINDS)
      for (const [id, object] of kept[name]?.[kind] ?? []) account[kind].set(id, object)
}

export function keepAccounts(file: string, accounts: ReadonlyMap<string, Account>): void {
  const kept = Object.fromEntries(
    [...accounts].map(([name, account]) => [
      name,
      Object.fromEntries(KINDS.map((kind) => [kind, [...account[kind]]])),
    ]),
  )
  writeFileSync(`${file}.new`, JSON.stringify(kept))
  renameSync(`${file}.new`, file)
}
