// Texts of a record in the language of whoever reads or writes them.

import type { Collection, Document, TableDefinition } from '../../runtime'
import type { ClassName } from './classNames'
import { testoInLingua } from './queries'

interface Testo extends Document {
  IDLingua: string | null
}

/** Collections of a record with texts: the one in the user's language, and those in all. `by`: holds the record's key. */
export function testiDi<const C extends ClassName, const T extends TableDefinition>(
  of: C,
  texts: T,
  by: T['fields'][number]['name'],
) {
  const keys: Readonly<Record<string, 'Codice'>> = { [by]: 'Codice' }
  return { collTesto: { of, keys, query: testoInLingua(texts, by) }, collDelTesto: { of, keys } }
}

/** `testi`: those in the user's language. Without one a new text waits in the collection to be filled in and saved. */
export async function testoDellUtente<T extends Testo>(testi: Collection<T>): Promise<T> {
  const unsaved = [...testi].find(({ inserted }) => inserted)
  if (unsaved) return unsaved
  await testi.load({ reload: true })
  const [known] = testi
  return known ?? testi.insert({ IDLingua: testi.app.utente?.IDLinguaApp })
}
