// The texts of an app in the languages of its users.

import { t } from '../../common/texts'
import type { TextParameters, TranslatableText } from '../../common/texts'
import type { Application } from '../application/application'
import type { Session } from './session'

/** For each language, the texts by their translation ids. One without an id is found by its own words. */
export type Translations = Readonly<Record<string, Readonly<Record<string, string>>>>

export type Translate = (text: TranslatableText, parameters?: TextParameters) => string

/** What the runtime says of records and files is found by its own words, too: "A number in this record is too large". */
export function addTranslations({ i18m: { languages } }: Application, added: Translations): void {
  for (const [language, texts] of Object.entries(added)) {
    const table = languages.get(language) ?? new Map<string, string>()
    for (const [id, text] of Object.entries(texts)) table.set(id, text)
    languages.set(language, table)
  }
}

/** For the texts that code gives. Those of designs are translated by themselves. */
export function translatorOf({ langCode = '', application }: Session): Translate {
  return (text, parameters) => t({ ...text, lc: langCode }, application.i18m, parameters)
}
