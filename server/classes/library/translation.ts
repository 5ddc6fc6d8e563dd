// Texts of rules in the language of whoever reads them. Rules take a translator, so that they need no session.

import { t } from '../../../common/texts'
import type { TextParameters, TranslatableText } from '../../../common/texts'
import type { Session } from '../../runtime'

export type Translate = (text: TranslatableText, parameters?: TextParameters) => string

export const inItalian: Translate = (text, parameters) => t(text, undefined, parameters)

export function translatorOf({ langCode = '', application }: Session): Translate {
  return (text, parameters) => t({ ...text, lc: langCode }, application.i18m, parameters)
}

/** The tables name languages by three letters, texts by two: "ITA" is "it". */
export function languageCodeOf(IDLingua: string): string | undefined {
  return /^[a-z]{2,3}$/i.test(IDLingua) ? Intl.getCanonicalLocales(IDLingua)[0] : undefined
}
