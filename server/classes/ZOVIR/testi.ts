// Texts of a record in the language of whoever reads or writes them.

import type { Collection, Document } from '../../runtime'

interface Testo extends Document {
  IDLingua: string | null
}

/** `testi`: those in the user's language. Without one a new text waits in the collection to be filled in and saved. */
export async function testoDellUtente<T extends Testo>(testi: Collection<T>): Promise<T> {
  const unsaved = [...testi].find(({ inserted }) => inserted)
  if (unsaved) return unsaved
  await testi.load({ reload: true })
  const [known] = testi
  return known ?? testi.insert({ IDLingua: testi.app.utente?.IDLinguaApp })
}
