// Translates a short text by machine. Only the cloud's own code can ask for it, because each translation costs money.

import type { Session } from '../../runtime'
import { translate } from '../../runtime/cloud'

/** `lang`: the code of the language. Empty when there is no translation. */
export async function gTranslate(session: Session, text: string, lang: string): Promise<string> {
  try {
    return await translate(session.application, text, lang)
  } catch (error) {
    session.dttobj.addWarning('', `gTranslate: ${error instanceof Error ? error.message : String(error)}`)
    return ''
  }
}
