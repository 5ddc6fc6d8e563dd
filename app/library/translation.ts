// Languages as the town's tables and rules have them.

import { t } from '../../common/texts'
import type { Translate } from '../../runtime'

/** For rules, which get a translator as an argument, so that they need no session. */
export const inItalian: Translate = (text, parameters) => t(text, undefined, parameters)

/** Tables name languages with three letters, and texts with two: "ITA" is "it". */
export function languageCodeOf(IDLingua: string): string | undefined {
  return /^[a-z]{2,3}$/i.test(IDLingua) ? Intl.getCanonicalLocales(IDLingua)[0] : undefined
}
