// Translates the texts of rules. A rule gets a translator as an argument, so that it needs no session.

import { t } from '../../common/texts'
import type { TextParameters, TranslatableText } from '../../common/texts'
import type { Session } from '../../runtime'

export type Translate = (text: TranslatableText, parameters?: TextParameters) => string

export const inItalian: Translate = (text, parameters) => t(text, undefined, parameters)

export function translatorOf({ langCode = '', application }: Session): Translate {
  return (text, parameters) => t({ ...text, lc: langCode }, application.i18m, parameters)
}

/** Tables name languages with three letters, and texts with two: "ITA" is "it". */
export function languageCodeOf(IDLingua: string): string | undefined {
  return /^[a-z]{2,3}$/i.test(IDLingua) ? Intl.getCanonicalLocales(IDLingua)[0] : undefined
}
