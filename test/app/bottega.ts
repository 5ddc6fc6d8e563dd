// The fixture's own view of a shop: everybody reads it, the people of its town may rename it. The real app's phones only
// read shops.

import * as tables from '../../server/classes/DBVyk/shopTables'
import { documentClass } from '../../server/do/documentClass'
import { columnsOf, defineSchema } from '../../server/do/documentSchema'
import type { SavePhase } from '../../server/do/saving'
import type { ValidationReason } from '../../server/do/validation'
import type { Session } from '../../server/session/session'
import type { ClassAccess } from '../../server/sync/access'

const SIGN_LENGTH = 12

const schema = defineSchema({
  name: 'Prova.Bottega',
  model: 'DBVyk',
  table: 'Negozio',
  properties: columnsOf(tables.Negozio),
  remoteMethods: { town: { session: true } },
})

export const bottegaAccess: ClassAccess = {
  load: 'everybody',
  save: { IDApp: 'app' },
  call: { town: 'everybody' },
}

export class Bottega extends documentClass(schema) {
  /** The town whose shops the user may change; null for a guest. */
  static async town(session: Session): Promise<string | null> {
    if (session.runsLocally()) return this.rfc(session, 'town')
    return (session.visitor.get('app') as string | undefined) ?? null
  }

  /** Only the database knows the other shops. */
  override async onValidate(reason: ValidationReason): Promise<void> {
    if (reason !== 'save' || this.app.runsLocally()) return
    if (!this.Nome?.trim()) {
      this.setError('Un negozio ha bisogno di un nome', 'Nome')
      return
    }
    const { Nome, IDApp, Codice } = this
    const namesakes = await Bottega.loadCollection(this.app, { Nome, IDApp }, { useQBE: false })
    if ([...namesakes].some((other) => other.Codice !== Codice && other.Nome === Nome))
      this.setError(`C’è già un negozio di nome ${Nome}`, 'Nome')
  }

  /** The sign over the door. */
  override onSave(phase: SavePhase): void {
    if (phase === 'beforeSave' && !this.app.runsLocally())
      this.NomeBreve = (this.Nome ?? '').toUpperCase().slice(0, SIGN_LENGTH).trimEnd()
  }
}
