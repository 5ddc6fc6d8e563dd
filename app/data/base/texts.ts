// Finds the text of a record in the language of the person who reads or edits it.

import type { Collection, Document, TableDefinition } from '../../../runtime'
import type { ClassName } from '../classNames'
import { textInLanguage } from './queries'

interface Testo extends Document {
  IDLingua: string | null
}

/** A new text has the language of whoever writes it, unless another one is set. */
export function inUserLanguage<C extends { readonly prototype: Testo }>(TextClass: C): C {
  const onInserting = function (this: Testo): void {
    this.IDLingua ??= this.app.utente?.IDLinguaApp ?? null
  }
  Object.defineProperty(TextClass.prototype, 'onInserting', { value: onInserting })
  return TextClass
}

/**
 * Two collections for a record with texts: the text in the user's language, and the texts in all languages. `by`: the
 * column of the texts with the record's key.
 */
export function textsOf<
  const C extends ClassName,
  const T extends TableDefinition,
  const Column extends T['fields'][number]['name'],
>(of: C, texts: T, by: Column) {
  const keys = { [by]: 'Codice' } as Readonly<Record<Column, 'Codice'>>
  return { collTesto: { of, keys, query: textInLanguage(texts, by) }, collDelTesto: { of, keys } }
}

/**
 * `testi`: the collection with the user's language. If it is empty, a new text is added to it, which can be filled in
 * and saved.
 */
export async function textForUser<T extends Testo>(testi: Collection<T>): Promise<T> {
  const language = testi.app.utente?.IDLinguaApp
  // He may have read another language before, in which there was no text.
  const unsaved = [...testi].find(({ inserted, IDLingua }) => inserted && IDLingua === language)
  if (unsaved) return unsaved
  await testi.load({ reload: true })
  const [known] = testi
  return known ?? testi.insert({ IDLingua: language })
}
