// The language of the app's own texts. They are written in Italian, and those of other languages come when the first user
// needs them. Texts of the town and its shops follow the same choice: the cloud gives them in the user's language.

import { addTranslations, inBackground } from '../../runtime'
import type { Session } from '../../runtime'
import { languageCodeOf } from '../library/translation'

const WRITTEN = 'it'
const TRANSLATIONS = new Map([['en', async () => (await import('../texts/english')).english]])

/** From now on the app speaks this language to its user, also on the screens that are open. */
export function speak(session: Session, IDLingua: string | null | undefined): void {
  const { utente } = session
  utente?.assignValue('IDLinguaApp', IDLingua)
  const code = codeOf(IDLingua)
  if (isKnown(session, code)) return speakNow(session, code)
  inBackground(session, async () => {
    await loadTexts(session, IDLingua)
    // He may have chosen another one meanwhile, or signed out.
    const isWanted = session.utente === utente && (utente?.IDLinguaApp ?? IDLingua) === IDLingua
    if (isWanted && isKnown(session, code)) speakNow(session, code)
  })
}

/** Loads the texts of the language, so that the app can speak it at once. Without them it goes on in Italian. */
export async function loadTexts(session: Session, IDLingua: string | null | undefined): Promise<void> {
  const code = codeOf(IDLingua)
  if (isKnown(session, code)) return
  try {
    addTranslations(session.application, { [code]: await TRANSLATIONS.get(code)!() })
  } catch (error) {
    session.dttobj.addWarning('', `The texts in "${code}" can't be loaded: ${String(error)}`)
  }
}

function codeOf(IDLingua: string | null | undefined): string {
  const code = languageCodeOf(IDLingua ?? '') ?? WRITTEN
  return TRANSLATIONS.has(code) ? code : WRITTEN
}

function isKnown({ application }: Session, code: string): boolean {
  return code === WRITTEN || application.i18m.languages.has(code)
}

function speakNow(session: Session, code: string): void {
  if (session.langCode !== code) session.langCode = code
  // Screen readers pronounce the page in its language.
  const { head } = session
  const pronounced = head.getList().find(({ headType }) => headType === 'html')?.lang ?? WRITTEN
  if (pronounced !== code) head.set({ headType: 'html', lang: code })
}
